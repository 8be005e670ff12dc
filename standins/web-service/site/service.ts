/** A row of the service, in camel case. */
export interface Row {
  id: string | number
  [key: string]: any
}

/** Asks the service with the member's session. Who has none is led through the sign-in and back. */
export async function ask<Answer = any>(path: string, method = 'GET', body?: object): Promise<Answer> {
  const request = {
    method,
    headers: { 'GlimmerFenn-JsonFormat': 'camel-case', 'Content-Type': 'application/json' },
    body: body && JSON.stringify(body),
    // Otherwise the browser keeps each request waiting for the last one with the same address, and quick clicks for one another.
    cache: 'no-store' as const,
  }
  const response = await fetch(`/app/api/${path}`, request).catch(() => {
    throw new Error('The web service does not answer.')
  })
  if (response.status === 401) location.replace(`/auth/basic-or-redirect?path=${encodeURIComponent(location.pathname + location.search)}`)
  const text = await response.text()
  const answer = text && JSON.parse(text)
  if (!response.ok) throw new Error(answer.message)
  return answer
}

/** All rows of a collection, or those with these ids. */
export async function rows(path: string, ids?: readonly Row['id'][]): Promise<Row[]> {
  const wanted = ids ?? (await ask<Row[]>(path)).map(({ id }) => id)
  return wanted.length > 0 ? ask(`${path}?ids=${wanted}`) : []
}

/** What the pages need to know of the member. */
export interface Member extends Row {
  username: string
  firstName: string
  lastName: string
  email: string
  ftp: number
  weightKg: number
  isMetric: boolean
  locale: string
  signupDate: string
  tzdbIdentifier: string
  connectedProviders: string[]
}

export const askMember = () => ask<Member>('v4/members')
