import { type Context, createContext, version } from 'react'

const keyStart = `@glimmerfenn/mosswhorl-dom.react${version.split('.')[0]}.`

/**
 * The window's one context of that name. Copies of the kit that were loaded apart find each other's contexts,
 * so a provider of one serves the components of the other.
 */
export function createSharedContext<Value>(name: string, defaultValue: Value): Context<Value> {
  const registry = globalThis as unknown as Record<symbol, Context<Value> | undefined>
  const key = Symbol.for(keyStart + name)
  const context = registry[key] ?? createContext(defaultValue)
  // False for a frozen global scope, where each copy keeps its own.
  Reflect.set(registry, key, context)
  return context
}
