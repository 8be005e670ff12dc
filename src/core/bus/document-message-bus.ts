import type { Machine } from '../../platform/machine'
import type { Clock } from '../clock'
import { type Letter, MessageBus } from './message-bus'
import { CHANNEL, toPackage } from './package'

/** The message bus as a window's document uses it. It sends each message to the main process, which passes it on to all other processes. */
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
