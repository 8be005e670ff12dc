import { type Machine, machine } from '../platform/machine'
import { pageRequestChannel } from './hosted-page'

/** The calls with which a window's document can ask the main process for something. Both sides are checked against this type. */
export interface WindowCalls {
  'screen-scale-factor'(): number
  /** Lists all windows. `name` is a window's role, such as "login". */
  'get-all-windows'(): { id: number; name: string }[]
  /**
   * Opens the browser's developer tools for the calling window, for the window with this id or, with an empty record, for the focused
   * window. For a window without a screen it returns the address for a debugger.
   */
  'open-dev-tools'(of?: { windowId?: number }): string | undefined
  'close-window'(): void
  'minimize-window'(): void
  'maximize-restore-window'(): void
  /** For developers: returns the types of messages that the command-line switch `--bus=` names, so that a window can log them. */
  'get-bus-channels'(): string[] | undefined
  /** Ends the application and starts it again, so the call never returns. */
  'relaunch-app'(): void
  /** Opens the address in the system's browser or mail program. Fails when the address isn't allowed or no program opens it. */
  'open-external-url'(url: string): void
  /** Waits for the write lock of the database, which allows one transaction at a time, and returns the id with which to release it. */
  'aquire-transaction-lock'(): string
  'release-transaction-lock'(lease: string): boolean
  'clear-webview-session'(): void
  'encrypt-string'(text: string): Encryption
  /** Decrypts the result of `encrypt-string`. */
  'decrypt-string'(encrypted: string): Encryption
  /** Keeps the member's password in the main process's memory until the member signs out. */
  'keep-password'(memberId: number, password: string): void
  'get-password'(memberId: number): string | undefined
}

/** The result of encrypting or decrypting a text with the key of the system's user account. The encrypted form is Base64. */
export type Encryption = { ok: true; value: string } | { ok: false; failure: 'encryption-unavailable' | 'cipher-rejected' }

export const callMain = <Name extends keyof WindowCalls>(
  via: Pick<Machine, 'invoke'>,
  name: Name,
  ...args: Parameters<WindowCalls[Name]>
): Promise<ReturnType<WindowCalls[Name]>> => via.invoke(name, ...args)

export const closeWindow = () => callMain(machine, 'close-window')
export const minimizeWindow = () => callMain(machine, 'minimize-window')
export const maximizeRestoreWindow = () => callMain(machine, 'maximize-restore-window')
export const getBusChannels = () => callMain(machine, 'get-bus-channels')
export const clearWebViewSession = () => callMain(machine, 'clear-webview-session')

/**
 * Opens the browser's developer tools for a window. For the embedded web page, the code that hosts the page is asked instead of the main
 * process.
 */
export async function openDevTools(of?: { windowId?: number; webview?: boolean }): Promise<string | undefined> {
  if (!of?.webview) return callMain(machine, 'open-dev-tools', of)
  await machine.invoke(pageRequestChannel, { type: 'open-devtools' })
}
