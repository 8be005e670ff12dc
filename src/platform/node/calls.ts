// The calls between the processes that belong to one load of a window. The main process starts a Node process for it. If the window shows
// something, there is also a web page, which reaches the main process only through that Node process.
import type { Machine, SqliteFile } from '../machine'

/**
 * Those parts of `machine` by which code reaches the main process. All others, such as `files`, are carried out by a Node process, and web
 * pages call them there.
 */
export type MachineBase = Pick<Machine, 'role' | 'args' | 'document' | 'atStart' | 'send' | 'invoke' | 'on' | 'store'>
export type MachineMembers = Omit<Machine, keyof MachineBase>
/**
 * Those parts of `machine` that the Node process of a document carries out itself. `sqlite` is missing, as it runs in a separate thread.
 */
export type ProcessMembers = Omit<MachineMembers, 'sqlite'>

/** What the main process tells a document at its start. */
export type DocumentStart = Pick<Machine, 'role' | 'args' | 'document' | 'atStart'>

/** Milliseconds that a document's process has to finish its work when it's told to end. After that, it's killed. */
export const endLimit = 5000

export type ToMain = {
  start(): Promise<DocumentStart>
  /** Tells the main process at which WebSocket address the page can connect to this Node process. */
  listensAt(address: string): void
  /** Tells the main process that the window's program has loaded or has failed to load. */
  loaded(): void
  send(channel: string, args: unknown[]): void
  invoke(channel: string, args: unknown[]): Promise<unknown>
}

export type FromMain = {
  hear(channel: string, args: unknown[]): void
  ping(): void
  evaluate(code: string): unknown
  end(): void
}

export type FromPage = {
  start(): { start: DocumentStart; members: ProcessMembers }
  loaded(): void
  send(channel: string, args: unknown[]): void
  invoke(channel: string, args: unknown[]): Promise<unknown>
}

export type ToPage = {
  hear(channel: string, args: unknown[]): void
  ping(): void
}

export type ToDatabase = {
  /**
   * Kills this process soon after the process with this id has ended, even if the program in the main thread hangs. Otherwise it could keep
   * the database locked until the computer is switched off.
   */
  endWith(processId: number): void
  sqlite(path: string): SqliteFile
}

export type FromDatabase = {
  invoke(channel: string, args: unknown[]): Promise<unknown>
}
