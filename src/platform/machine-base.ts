import { machine } from './machine'
import type { DocumentStart, MachineBase } from './node/calls'
import { storeOf } from './store'

/** What a window of each role runs. */
export type Programs = Readonly<Record<string, () => Promise<unknown>>>

type Listener = (...args: any[]) => void

/** What the main process sends to a document, for the listeners of `machine.on`. */
export class Channels {
  readonly #listeners = new Map<string, Set<Listener>>()
  /** What came while the role's program was loading and nobody listened yet. */
  #early: { channel: string; args: unknown[] }[] | undefined = []

  on = (channel: string, listener: Listener): (() => void) => {
    const listeners = this.#listeners.get(channel) ?? new Set()
    this.#listeners.set(channel, listeners.add(listener))
    const early = this.#early?.filter((message) => message.channel === channel) ?? []
    this.#early = this.#early?.filter((message) => message.channel !== channel)
    queueMicrotask(() => {
      for (const { args } of early) listener(...args)
    })
    return () => listeners.delete(listener)
  }

  hear = (channel: string, args: unknown[]) => {
    const listeners = [...(this.#listeners.get(channel) ?? [])]
    if (listeners.length === 0) this.#early?.push({ channel, args })
    for (const listener of listeners) listener(...args)
  }

  /** From now on, what nobody listens to is dropped. */
  programLoaded() {
    this.#early = undefined
  }
}

export function machineBase(
  start: DocumentStart,
  { on }: Pick<Channels, 'on'>,
  main: { send(channel: string, args: unknown[]): void; invoke(channel: string, args: unknown[]): Promise<unknown> },
): MachineBase {
  const base = {
    ...start,
    on,
    send: (channel: string, ...args: unknown[]) => main.send(channel, args),
    invoke: (channel: string, ...args: unknown[]) => main.invoke(channel, args),
  }
  return { ...base, store: storeOf(base) }
}

export async function runProgram(programs: Programs, channels: Channels) {
  // There, code given to `Window.evaluate` or typed into the developer tools finds it.
  Object.assign(globalThis, { machine })
  const program = programs[machine.role]
  if (!program) throw new Error(`No program belongs to windows of the role "${machine.role}"`)
  await program()
  channels.programLoaded()
}
