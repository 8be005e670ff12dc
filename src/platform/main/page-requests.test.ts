import { expect, test, vi } from 'vitest'
import { openOwnPage } from './page-requests'

vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }))

test('a page that opens slowly is requested once more, and is open only when the browser answers the second request', async () => {
  const answers: ((answer: object) => void)[] = []
  const send = () => {
    // Each request to open a page cancels the one before.
    answers.at(-1)?.({ errorText: 'net::ERR_ABORTED' })
    return new Promise((answer) => answers.push(answer))
  }
  const opened = openOwnPage({ session: { send } } as never, 'https://example.org/?main')
  await vi.waitFor(() => expect(answers.length).toBe(2))
  answers[1]!({ frameId: 'main' })
  expect(await opened).toEqual({ frameId: 'main' })
})
