import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { TestApp } from './app'

test('A page reads any web service through its Node process, follows the progress of an upload, and can cancel it', async () => {
  const unanswered: ServerResponse[] = []
  // Browsers don't let a page read the answers of this web service, as it sends no headers that allow it. The page's Node process can read
  // them.
  const service = createServer(async (request, response) => {
    let size = 0
    for await (const chunk of request) size += chunk.length
    if (request.url === '/never') unanswered.push(response)
    else response.setHeader('GlimmerFenn-BatchSize', 20).end(`${request.headers.origin} ${size}`)
  })
  service.listen(0, '127.0.0.1')
  await once(service, 'listening')
  const url = `http://127.0.0.1:${(service.address() as AddressInfo).port}/`
  const app = new TestApp()
  onTestFinished(async () => {
    await app.dispose()
    service.close()
  })
  await app.start()
  const page = await app.page('login', 'Log In')
  const send = (id: string, request: object) =>
    page.evaluate(
      async ({ id, request }) => {
        let sent = 0
        const options = { method: 'POST', headers: {}, timeout: 5000, body: new Uint8Array(300_000), ...request }
        const onUploadProgress = (bytes: number) => (sent = bytes)
        const answer = await (globalThis as any).machine.http.send(id, { ...options, onUploadProgress })
        return { sent, ...answer }
      },
      { id, request },
    )

  const headers = expect.objectContaining({ 'glimmerfenn-batchsize': '20' })
  expect(await send('first', { url })).toMatchObject({ status: 200, body: 'undefined 300000', headers, sent: 300_000 })
  const never = send('second', { url: `${url}never` }).catch(() => 'called off')
  await expect.poll(() => unanswered.length).toBe(1)
  await page.evaluate("machine.http.cancel('second')")
  expect(await never).toBe('called off')
  await expect.poll(() => unanswered[0]?.destroyed).toBe(true)
})
