import { EventEmitter } from 'node:events'
import { expect, test } from 'vitest'
import type { ShownPage } from './shown-pages'
import { View } from './view'

test('Loading a web page fails when the page around it has crashed and was replaced, so that it can be loaded again', async () => {
  const answers: Record<string, unknown> = {
    'Runtime.evaluate': { result: { objectId: 'frame' } },
    'DOM.describeNode': { node: { frameId: 'frame' } },
  }
  const asked: string[] = []
  const send = async (method: string) => {
    asked.push(method)
    // After a crash of the page, the browser never answers the request to load another page into its frame.
    return answers[method] ?? new Promise(() => {})
  }
  const session = Object.assign(new EventEmitter(), { send, tell() {} })
  const page = Promise.resolve({ session } as unknown as ShownPage)
  const view = new View(page, { frame: 'site', origin: '', startScript: '', answer() {}, shows: () => true, letsOpen: () => false })
  const loaded = view.load('https://web.example/').catch((error) => error.message)
  await expect.poll(() => asked).toContain('Page.navigate')
  session.emit('Page.frameNavigated', { frame: { id: 'page' } })
  expect(await loaded).toBe('The page around the frame was replaced')
})
