import type { ChannelPolicy } from './conflating-buffer'

export interface BridgeChannel {
  policy: ChannelPolicy
  /** Starts to produce the channel's items, and returns a function that stops it. */
  open(emit: (item: any) => void, payload: unknown): () => void
}

export type BridgeMethod = (payload: any) => unknown

/** Methods and channels that share a prefix, such as "app" in "app.version". The keys are the parts after the dot. */
export interface NamespaceTarget {
  methods?: Record<string, BridgeMethod>
  channels?: Record<string, BridgeChannel>
}

export type Lookup<Target> = { found: true; target: Target } | { found: false; code: 'unsupported' | 'unknown_method' }

/** Methods and channels of the main process that the web page in one window can use. */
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

  /** Returns the prefixes of all methods and channels, to be sent to the page. After that, no more can be added. */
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
    // A page could ask for a name such as "toString", which every JavaScript object inherits. It must not be found.
    return members && Object.hasOwn(members, member) ? { found: true, target: members[member]! } : { found: false, code: 'unknown_method' }
  }
}

/** Namespaces that every page can use. */
export function builtInNamespaces() {
  const registry = new BridgeNamespaceRegistry()
  registry.register('shell', { methods: { ping: (payload) => payload } })
  return registry
}
