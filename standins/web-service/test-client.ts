import { afterAll, beforeAll } from 'vitest'
import { demoMember } from './seeds/members'
import { startWebService, type WebService, type WebServiceOptions } from './server'

/**
 * Returns a function that sends requests to the simulated web service as an application does, and returns status, headers and body of the
 * answer.
 */
export function clientOf(service: WebService, username = demoMember.username, password = demoMember.password) {
  const authorization = `Basic ${Buffer.from(`${username}:${password}`, 'latin1').toString('base64')}`
  return async (request: string, body?: unknown, headers: Record<string, string> = {}) => {
    const [method, path] = request.split(' ')
    const response = await fetch(`${service.url}/${path}`, {
      method,
      redirect: 'manual',
      headers: { authorization, 'GlimmerFenn-JsonFormat': 'camel-case', 'content-type': 'application/json', ...headers },
      body: body === undefined ? undefined : JSON.stringify(body),
    })
    const text = await response.text()
    const isJson = response.headers.get('content-type') === 'application/json'
    return { status: response.status, headers: response.headers, body: isJson ? JSON.parse(text) : text }
  }
}

/** Runs a simulated web service for all tests of a file. `ask` sends requests as the demo member. */
export function serviceForTests(options?: WebServiceOptions) {
  let service: WebService
  let ask: ReturnType<typeof clientOf>
  beforeAll(async () => {
    service = await startWebService(options)
    ask = clientOf(service)
  })
  afterAll(() => service.close())
  return { running: () => service, ask: (...request: Parameters<typeof ask>) => ask(...request) }
}
