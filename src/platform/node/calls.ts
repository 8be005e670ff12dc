// The calls between the processes of a document. The main process starts a Node process for each load of a window. A window with a screen
// also has a page, which reaches the main process only through that Node process.
import type { Machine, SqliteFile } from '../machine'

/**
 * The members of `machine` that connect a process with the main process. All others, such as `files`, work in a
 * Node process, and pages call them there.
 */
export type MachineBase = Pick<Machine, 'role' | 'args' | 'document' | 'atStart' | 'send' | 'invoke' | 'on' | 'store'>
export type MachineMembers = Omit<Machine, keyof MachineBase>
/** The members of `machine` that run in a document's Node process itself. `sqlite` runs in a thread of its own. */
export type ProcessMembers = Omit<MachineMembers, 'sqlite'>

/** What a document gets from the main process at its start. */
export type DocumentStart = Pick<Machine, 'role' | 'args' | 'document' | 'atStart'>

/** Time in milliseconds that an ending document has to finish its work. After that, its process is killed. */
export const endLimit = 5000

export type ToMain = {
  start(): Promise<DocumentStart>
  /** Tells the address of the WebSocket at which the page can connect to this Node process. */
  listensAt(address: string): void
  /** Tells that the role's program has loaded or has failed to load. */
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
  sqlite(path: string): SqliteFile
}

export type FromDatabase = {
  invoke(channel: string, args: unknown[]): Promise<unknown>
}
