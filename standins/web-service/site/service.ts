/** A row of data that the web service returns, with keys in camel case. */
export interface Row {
  id: string | number
  [key: string]: any
}

/**
 * Sends a request to the web service for the signed-in member. If nobody is signed in, the browser goes to the sign-in and then returns to
 * this page.
 */
export async function ask<Answer = any>(path: string, method = 'GET', body?: object): Promise<Answer> {
  const request = {
    method,
    headers: { 'GlimmerFenn-JsonFormat': 'camel-case', 'Content-Type': 'application/json' },
    body: body && JSON.stringify(body),
    // Turns off the browser's cache, which would delay each request until the previous one for the same address has ended. That would make
    // quick clicks slow.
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

/** Loads all rows of data at this path of the web service, or those with these ids. */
export async function rows(path: string, ids?: readonly Row['id'][]): Promise<Row[]> {
  const wanted = ids ?? (await ask<Row[]>(path)).map(({ id }) => id)
  return wanted.length > 0 ? ask(`${path}?ids=${wanted}`) : []
}

/** Fields of the member's profile that the pages use. */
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
