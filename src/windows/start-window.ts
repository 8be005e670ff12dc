import { configure, onReactionError } from 'mobx'
import { ICredentialService } from '../api/credentials'
import { reportError } from '../core/background-errors'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { initCrashReporter } from '../core/crash-reporter'
import { DefaultLogger } from '../core/logging/default-logger'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { logUnhandled } from '../core/logging/unhandled'
import { fill, getContainer, type Service, type Services } from '../core/services'
import { SYNC_WORKER_FAILED_CHANNEL } from '../core/sync-worker-channels'
import { SystemInfoProvider } from '../core/system-info'
import { machine } from '../platform/machine'
import { common } from './services'

/** What a window's program adds to the code that all windows share. */
export interface WindowProgram {
  /** Services that only this kind of window has. */
  services?: readonly (readonly Service[])[]
  /** Starts what this kind of window does. Resolves when that has begun. */
  start?(): Promise<void>
  /** Draws the window's screen. */
  show?(): unknown
}

/** Starts a window of any kind: its services, its error reports, its work and, if the user sees it, its content. */
export async function startWindow(load: () => Promise<WindowProgram>) {
  try {
    const services = fill(getContainer(), ...common)
    const hasScreen = 'document' in globalThis
    if (hasScreen) {
      document.documentElement.dir = documentDirection(machine.args)
      // Keeps a middle click on a link from opening a new browser window.
      addEventListener('auxclick', (event) => event.button === 1 && event.preventDefault())
    }
    const program = await load()
    fill(services, ...(program.services ?? []))
    logUncaught(new DefaultLogger(machine.role), hasScreen)
    reportCrashes(services)
    configure({ enforceActions: 'observed' })
    await program.start?.()
    await program.show?.()
    if (hasScreen) document.getElementById('loader-container')?.remove()
  } catch (error) {
    // Removes the page's first frame, whose form would never answer.
    globalThis.document?.getElementById('root')?.replaceChildren()
    console.error('Renderer startup failed', error)
    // The error goes to the log file, not only to the console: members can send their log file to support.
    logUnhandled(new DefaultLogger(machine.role), 'Renderer startup failed', error)
    if (machine.role === 'sync') machine.send(SYNC_WORKER_FAILED_CHANNEL)
    if (machine.role === 'main') void getContainer().get(MessageBus).publish({ type: MessageType.MainWindowFailed })
  }
}

export function documentDirection(args: readonly string[]): 'ltr' | 'rtl' {
  const name = '--document-dir='
  const given = args.find((argument) => argument.startsWith(name))?.slice(name.length)
  return given?.trim().toLowerCase() === 'rtl' ? 'rtl' : 'ltr'
}

/** Starts to report crashes to the developers. If that fails, the window works without such reports. */
function reportCrashes(services: Services) {
  try {
    initCrashReporter(services.get(ICredentialService), services.get(SystemInfoProvider), services.get(MessageBus))
  } catch (error) {
    logUnhandled(new DefaultLogger(machine.role), 'Errors of this window are not reported', error)
  }
}

/** Logs and reports errors that no other code has handled. The window goes on after them. */
function logUncaught(log: TaggedLogger, hasScreen: boolean) {
  const uncaught = (text: string) => (error: unknown) => {
    logUnhandled(log, text, error)
    reportError(error)
  }
  const exception = uncaught('Unhandled exception')
  const rejection = uncaught('Unhandled promise rejection')
  onReactionError((error, { name_ }) => logUnhandled(log, `Unhandled exception in ${name_}`, error))
  if (hasScreen) {
    addEventListener('error', ({ error, message }) => exception(error ?? message))
    addEventListener('unhandledrejection', ({ reason }) => rejection(reason))
  } else {
    process.on('uncaughtException', exception)
    process.on('unhandledRejection', rejection)
    process.on('warning', (warning) => logUnhandled(log, 'process warning', warning))
  }
}
