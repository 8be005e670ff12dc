// What the processes of a document answer each other. The main process starts a Node process for each load of a window;
// with a screen there is a page beside it, which reaches the main process only through that Node process.
import type { Machine, SqliteFile } from '../machine'

/** Every process has these from the layer itself. The other members work in a Node process and are called from pages. */
export type MachineBase = Pick<Machine, 'role' | 'args' | 'document' | 'atStart' | 'send' | 'invoke' | 'on' | 'store'>
export type MachineMembers = Omit<Machine, keyof MachineBase>
/** Databases are open in a thread of their own. */
export type ProcessMembers = Omit<MachineMembers, 'sqlite'>

/** What a document knows from its start on. */
export type DocumentStart = Pick<Machine, 'role' | 'args' | 'document' | 'atStart'>

/** How long a document may take to finish what it has begun, in milliseconds. Then it is killed. */
export const endLimit = 5000

export type ToMain = {
  start(): Promise<DocumentStart>
  /** There the page can connect. */
  listensAt(address: string): void
  /** The role's program has loaded, or has failed to. */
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
