import { type Context, createContext, version } from 'react'

const keyStart = `@glimmerfenn/mosswhorl-dom.react${version.split('.')[0]}.`

/**
 * Returns the React context of this name that the whole window shares. If this code was loaded several times, a provider of one copy serves
 * the components of the others.
 */
export function createSharedContext<Value>(name: string, defaultValue: Value): Context<Value> {
  const registry = globalThis as unknown as Record<symbol, Context<Value> | undefined>
  const key = Symbol.for(keyStart + name)
  const context = registry[key] ?? createContext(defaultValue)
  // If the global scope is frozen, `Reflect.set` returns false instead of throwing. Each copy of this code then has a context of its own.
  Reflect.set(registry, key, context)
  return context
}
