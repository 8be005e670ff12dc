import { fork, type Serializable } from 'node:child_process'
import type { DeviceChild, DeviceChildEvents } from '../device-program'
import { watchForkedChildEnd } from './child-end'

/** Starts one of our own programs, which hears orders and sends reports as Node's messages. It ends when its channel closes. */
export function forkDeviceChild<Order extends Serializable, Report>(
  name: string,
  program: string,
  { report, ended, exited }: DeviceChildEvents<Report>,
  onError: (error: Error) => void,
): DeviceChild<Order> {
  const child = fork(program, { serialization: 'advanced' })
  child.on('message', (message) => report(message as Report))
  child.once('exit', exited)
  watchForkedChildEnd(child, name, ended, onError)
  return {
    // The end of a child that can't be reached any more is told by itself.
    send: (order) => void (child.connected && child.send(order, () => {})),
    kill: (signal) => child.kill(signal),
  }
}
