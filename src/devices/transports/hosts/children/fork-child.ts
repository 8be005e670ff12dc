import { fork, type Serializable } from 'node:child_process'
import type { DeviceChild, DeviceChildEvents } from '../device-program'
import { watchForkedChildEnd } from './child-end'

/**
 * Starts one of the application's child processes and exchanges messages with it over Node's channel between processes.
 * The child exits when the channel closes.
 */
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
    // Ignore errors when sending a message to the child process fails: if it can't be reached, its end is reported anyway.
    send: (order) => void (child.connected && child.send(order, () => {})),
    kill: (signal) => child.kill(signal),
  }
}
