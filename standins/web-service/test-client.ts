import { demoMember } from './seeds/members'
import type { WebService } from './server'

/** Asks the service as an application does, in camel case, and answers status, headers and body. */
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
    return { status: response.status, headers: response.headers, body: text.startsWith('<') ? text : text && JSON.parse(text) }
  }
}
