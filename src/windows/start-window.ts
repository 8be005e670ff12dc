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

/** The part of a window's program that depends on its role. */
export interface WindowProgram {
  /** Services in addition to those that all windows have. */
  services?: readonly (readonly Service[])[]
  /** Starts the window's work. Resolves when it has begun. */
  start?(): Promise<void>
  /** Draws the window's screen. */
  show?(): unknown
}

/** Starts a window of any role: its services, its error reports, its work, and its screen if it has one. */
export async function startWindow(load: () => Promise<WindowProgram>) {
  try {
    const services = fill(getContainer(), ...common)
    const hasScreen = 'document' in globalThis
    if (hasScreen) {
      document.documentElement.dir = documentDirection(machine.args)
      // A middle click on a link would open a new window of the browser.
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
    console.error('Renderer startup failed', error)
    // Members can send their log, but not the output of a console.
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

/** Starts crash reports. The window works without them if that fails. */
function reportCrashes(services: Services) {
  try {
    initCrashReporter(services.get(ICredentialService), services.get(SystemInfoProvider), services.get(MessageBus))
  } catch (error) {
    logUnhandled(new DefaultLogger(machine.role), 'Errors of this window are not reported', error)
  }
}

/** Logs and reports all errors that nothing has caught. The window goes on. */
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
