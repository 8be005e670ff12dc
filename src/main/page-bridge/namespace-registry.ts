import type { ChannelPolicy } from './conflating-buffer'

export interface BridgeChannel {
  policy: ChannelPolicy
  /** Starts a producer; answers what stops it. */
  open(emit: (item: any) => void, payload: unknown): () => void
}

export type BridgeMethod = (payload: any) => unknown

/** What a namespace offers, by the names after the dot. */
export interface NamespaceTarget {
  methods?: Record<string, BridgeMethod>
  channels?: Record<string, BridgeChannel>
}

export type Lookup<Target> = { found: true; target: Target } | { found: false; code: 'unsupported' | 'unknown_method' }

/** What one window's page can call and subscribe to. */
export class BridgeNamespaceRegistry {
  readonly #targets = new Map<string, NamespaceTarget>()
  #isAnnounced = false

  register(name: string, target: NamespaceTarget) {
    if (!name || name.includes('.')) throw new Error(`A gfBridge namespace is one dot-free segment, so "${name}" can never be routed to.`)
    if (this.#isAnnounced) throw new Error(`A page has already been told what this host serves, so "${name}" would never reach it.`)
    if (this.#targets.has(name)) throw new Error(`The gfBridge namespace "${name}" is already registered.`)
    this.#targets.set(name, target)
  }

  namespaces = () => [...this.#targets.keys()].sort()

  /** For a page that is told now. Nothing can be registered any more. */
  announce() {
    this.#isAnnounced = true
    return this.namespaces()
  }

  lookupMethod = (name: string) => this.#lookup(name, ({ methods }) => methods)
  lookupChannel = (name: string) => this.#lookup(name, ({ channels }) => channels)

  #lookup<Target>(name: string, membersOf: (target: NamespaceTarget) => Record<string, Target> | undefined): Lookup<Target> {
    const [namespace = '', ...rest] = name.split('.')
    const target = this.#targets.get(namespace)
    if (!target) return { found: false, code: 'unsupported' }
    const member = rest.join('.')
    const members = membersOf(target)
    // A page may ask for "toString", too.
    return members && Object.hasOwn(members, member) ? { found: true, target: members[member]! } : { found: false, code: 'unknown_method' }
  }
}

/** What every page finds. */
export function builtInNamespaces() {
  const registry = new BridgeNamespaceRegistry()
  registry.register('shell', { methods: { ping: (payload) => payload } })
  return registry
}
