import type { Machine } from '../../platform/machine'
import type { Clock } from '../clock'
import { type Letter, MessageBus } from './message-bus'
import { CHANNEL, toPackage } from './package'

/** A document's end of the bus. The main process passes on to all others what is published here. */
export class DocumentMessageBus extends MessageBus {
  constructor(
    private readonly machine: Pick<Machine, 'send' | 'on'>,
    clock?: Clock,
  ) {
    super(clock)
    machine.on(CHANNEL, (arrived) => this.receive(arrived))
  }

  protected override deliver(letter: Letter) {
    super.deliver(letter)
    if (!letter.arrivedIn) this.machine.send(CHANNEL, toPackage(letter.message, letter))
  }
}
