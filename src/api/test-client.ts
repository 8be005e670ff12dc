import { ApiBaseUrlProvider } from './hosts'
import { HttpClient } from './http/client'
import { HttpExchange } from './http/exchange'
import { http } from './http/transport'

/** Creates an HTTP client for tests that sends requests to this address. With a user name, it's signed in as this member. */
export function clientFor(url: string, username?: string, password?: string) {
  const base = new ApiBaseUrlProvider(url, () => undefined)
  const client = new HttpClient(new HttpExchange(http), base, { agentString: 'a test' })
  if (username) client.setAuthToken(btoa(`${username}:${password}`))
  return client
}
