import { type Context, createContext, version } from 'react'

const keyStart = `@glimmerfenn/mosswhorl-dom.react${version.split('.')[0]}.`

/**
 * Returns the window's shared context of this name. If several copies of the kit were loaded, a provider of one copy serves the components
 * of the others.
 */
export function createSharedContext<Value>(name: string, defaultValue: Value): Context<Value> {
  const registry = globalThis as unknown as Record<symbol, Context<Value> | undefined>
  const key = Symbol.for(keyStart + name)
  const context = registry[key] ?? createContext(defaultValue)
  // `Reflect.set` returns false if the global scope is frozen, instead of throwing. Each copy keeps its own context then.
  Reflect.set(registry, key, context)
  return context
}
