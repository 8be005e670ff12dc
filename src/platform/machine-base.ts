import { machine } from './machine'
import type { DocumentStart, MachineBase } from './node/calls'
import { storeOf } from './store'

/** For each role of a window, such as "main", a function that loads its program. */
export type Programs = Readonly<Record<string, () => Promise<unknown>>>

type Listener = (...args: any[]) => void

/** Passes messages of the main process to the code that listens for them with `machine.on`. */
export class Channels {
  readonly #listeners = new Map<string, Set<Listener>>()
  /**
   * Messages that came while the window's program was still loading. They are kept until something listens for them. `undefined` once the
   * program has loaded.
   */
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

  /** Must be called when the window's program has loaded. From then on, messages for which nothing listens are dropped. */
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
  // Makes `machine` a global variable for the developer tools and for code that is passed to `Window.evaluate`.
  Object.assign(globalThis, { machine })
  const program = programs[machine.role]
  if (!program) throw new Error(`No program belongs to windows of the role "${machine.role}"`)
  await program()
  channels.programLoaded()
}
