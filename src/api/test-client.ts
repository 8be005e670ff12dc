import { ApiBaseUrlProvider } from './hosts'
import { HttpClient } from './http/client'
import { HttpExchange } from './http/exchange'
import { http } from './http/transport'

/** For tests: a client that speaks to a server at this address, as the member of the stand-in service if they are named. */
export function clientFor(url: string, username?: string, password?: string) {
  const base = new ApiBaseUrlProvider(url, () => undefined)
  const client = new HttpClient(new HttpExchange(http), base, { agentString: 'a test' })
  if (username) client.setAuthToken(btoa(`${username}:${password}`))
  return client
}
