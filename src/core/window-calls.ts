import { type Machine, machine } from '../platform/machine'
import { pageRequestChannel } from './hosted-page'

/** What a document can ask of the main process directly. Both ends are checked against it. */
export interface WindowCalls {
  'screen-scale-factor'(): number
  /** `name` is the window's role. */
  'get-all-windows'(): { id: number; name: string }[]
  /**
   * The caller's own tools; with a record those of the window with this id, or of the one that has the focus. Of one without a
   * screen it answers where a debugger can connect.
   */
  'open-dev-tools'(of?: { windowId?: number }): string | undefined
  'close-window'(): void
  'minimize-window'(): void
  'maximize-restore-window'(): void
  /** The names given with `--bus=`. */
  'get-bus-channels'(): string[] | undefined
  /** Doesn't return: the application ends and starts anew. */
  'relaunch-app'(): void
  /** In the system's browser or mail program. Fails when the address isn't allowed, or nothing opens it. */
  'open-external-url'(url: string): void
  /** See `WriteLease`. */
  'aquire-transaction-lock'(): string
  'release-transaction-lock'(lease: string): boolean
  'clear-webview-session'(): void
  'encrypt-string'(text: string): Encryption
  /** Takes what `encrypt-string` gave. */
  'decrypt-string'(encrypted: string): Encryption
  /** In memory, until the member signs out. */
  'keep-password'(memberId: number, password: string): void
  'get-password'(memberId: number): string | undefined
}

/** The system protects the text for the user who is logged in to it. The encrypted form is Base64. */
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

/** The tools of the hosted web page are in the hands of its host. */
export async function openDevTools(of?: { windowId?: number; webview?: boolean }): Promise<string | undefined> {
  if (!of?.webview) return callMain(machine, 'open-dev-tools', of)
  await machine.invoke(pageRequestChannel, { type: 'open-devtools' })
}
