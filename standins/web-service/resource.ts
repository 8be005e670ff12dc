/** One request, as the resource that answers it sees it. */
export interface Call {
  /** Whose credentials came with it. */
  readonly member: number
  /** What stands in the path in place of "{name}", by name. */
  readonly path: Readonly<Record<string, string>>
  readonly query: Readonly<Record<string, string>>
  /** JSON with its keys in camel case, however they were sent; other content as bytes. */
  readonly body: any
  readonly headers: Readonly<Record<string, string | string[] | undefined>>
}

export type Resource = (call: Call) => unknown

/** Resources by method and path, such as "GET v4/workouts/{locale}". What they return is sent as JSON. */
export type Resources = Record<string, Resource>

/** For an answer that isn't just JSON with status 200. */
export class Answer {
  constructor(
    readonly body?: unknown,
    readonly options: {
      status?: number
      headers?: Record<string, string>
      /** Keys go out as they are here, whichever form the request asked for: some readers never ask. */
      asWritten?: boolean
    } = {},
  ) {}
}

export const asWritten = (body: unknown) => new Answer(body, { asWritten: true })

/** Tells the client what was wrong with its request. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

/** The value of a field that a body must have. */
export function field(body: any, name: string): any {
  const value = body?.[name]
  if (value === undefined || value === null) throw new Refusal(400, `The body lacks "${name}"`)
  return value
}

/** Finds the resource of a request. Written-out paths win over those with a "{name}"; "{name…}" takes all that follows. */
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

/** Unlike URLSearchParams it keeps a plus sign: clients send times with their offset unescaped. */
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
