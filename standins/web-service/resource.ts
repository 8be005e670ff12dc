/** A request, as the function that answers it gets it. */
export interface Call {
  /** Id of the member who sent the request. */
  readonly member: number
  /** Parts of the request's path by name: `path.id` for an address with "{id}". */
  readonly path: Readonly<Record<string, string>>
  readonly query: Readonly<Record<string, string>>
  /** Content of the request: JSON with its keys in camel case, whatever their case in the request; other content as bytes. */
  readonly body: any
  readonly headers: Readonly<Record<string, string | string[] | undefined>>
}

export type Resource = (call: Call) => unknown

/** Functions that answer requests, by method and path, such as "GET v4/workouts/{locale}". What they return is sent as JSON. */
export type Resources = Record<string, Resource>

/** Returned for an answer that needs another status, other headers or another content than JSON. */
export class Answer {
  constructor(
    readonly body?: unknown,
    readonly options: {
      status?: number
      headers?: Record<string, string>
      /** Sends the keys of the answer exactly as they are, whichever case the request asked for: some clients always expect that. */
      asWritten?: boolean
    } = {},
  ) {}
}

export const asWritten = (body: unknown) => new Answer(body, { asWritten: true })

/** An error with a status that tells the client what was wrong with its request. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

/** Returns the value of a required field of a request's body. */
export function field(body: any, name: string): any {
  const value = body?.[name]
  if (value === undefined || value === null) throw new Refusal(400, `The body lacks "${name}"`)
  return value
}

/**
 * Finds the function that answers a request. A path without placeholders is preferred to one with them; "{name…}" matches the rest of the
 * path.
 */
export function resourceFinder(resources: Resources) {
  const routes = Object.entries(resources)
    .map(([route, resource]) => {
      const pattern = route.replace(/\{(\w+)(…?)\}/g, (_, name, rest) => `(?<${name}>${rest ? '.*' : '[^/]+'})`)
      return { pattern: new RegExp(`^${pattern}/?$`), names: route.split('{').length, resource }
    })
    .sort((a, b) => a.names - b.names)
  return (method: string, path: string): { resource: Resource; path: Record<string, string> } | undefined => {
    const asked = `${method} ${path}`
    const route = routes.find(({ pattern }) => pattern.test(asked))
    return route && { resource: route.resource, path: { ...route.pattern.exec(asked)!.groups } }
  }
}

/**
 * Reads the query of a request's address. Plus signs stay, other than with URLSearchParams, as applications don't escape them in times such
 * as "10:00+01:00".
 */
export function readQuery(text: string): Record<string, string> {
  const pairs = text.split('&').filter(Boolean)
  return Object.fromEntries(
    pairs.map((pair) => {
      const [name = '', value = ''] = pair.split(/=(.*)/s, 2)
      return [decodeURIComponent(name), decodeURIComponent(value)]
    }),
  )
}

export const camelCase = (value: unknown) => withKeys(value, (key) => key.charAt(0).toLowerCase() + key.slice(1))
export const pascalCase = (value: unknown) => withKeys(value, (key) => key.charAt(0).toUpperCase() + key.slice(1))

function withKeys(value: unknown, rename: (key: string) => string): unknown {
  if (Array.isArray(value)) return value.map((item) => withKeys(item, rename))
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [rename(key), withKeys(item, rename)]))
}
