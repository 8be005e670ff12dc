/** The request that a resource function gets. */
export interface Call {
  /** Id of the member who sent the request. */
  readonly member: number
  /** Values of the path's placeholders by name: `path.id` for a path with "{id}". */
  readonly path: Readonly<Record<string, string>>
  readonly query: Readonly<Record<string, string>>
  /** JSON with its keys in camel case, whatever their case in the request; other content as bytes. */
  readonly body: any
  readonly headers: Readonly<Record<string, string | string[] | undefined>>
}

export type Resource = (call: Call) => unknown

/** Resources by method and path, such as "GET v4/workouts/{locale}". Their return values are sent as JSON. */
export type Resources = Record<string, Resource>

/** An answer with another status, other headers or another content than JSON. */
export class Answer {
  constructor(
    readonly body?: unknown,
    readonly options: {
      status?: number
      headers?: Record<string, string>
      /** Sends the keys in their present case, whichever one the request asked for: some clients always expect that. */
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
 * Finds the resource for a request. Literal paths take precedence over those with placeholders; "{name…}" matches the rest of the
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

/** Parses a query. Unlike URLSearchParams it keeps plus signs, as clients send times with their offset unescaped. */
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
