import { expect, test } from 'vitest'
import { TestClock } from '../../../core/clock'
import { CommandSlot } from './command-slot'

function newSlot() {
  const clock = new TestClock()
  const sent: [watts: number, at: number][] = []
  const failures: string[] = []
  const answers: { taken: () => void; failed: (error: Error) => void }[] = []
  const send = ({ watts }: { watts: number }) => {
    sent.push([watts, clock.now()])
    return new Promise<void>((taken, failed) => answers.push({ taken, failed }))
  }
  const slot = new CommandSlot(send, clock, ({ message }) => failures.push(message))
  /** `take(0)` lets the trainer accept the first command that it has received, and `refuse(0)` lets that command fail. */
  const take = async (at: number) => answers[at]!.taken()
  const refuse = async (at: number) => answers[at]!.failed(new Error('Refused'))
  return { clock, sent, failures, slot, take, refuse }
}

test('only one command is sent at a time, and of those put meanwhile only the newest follows', async () => {
  const { sent, slot, take } = newSlot()
  for (const watts of [100, 110, 120]) slot.put({ watts })
  expect(sent).toEqual([[100, 0]])
  await take(0)
  expect(sent).toEqual([
    [100, 0],
    [120, 0],
  ])
  await take(1)
  slot.put({ watts: 130 })
  expect(sent.at(-1)).toEqual([130, 0])
})

test('a command that fails or times out is sent again after a second, unless there is a newer one', async () => {
  const { clock, sent, failures, slot, take, refuse } = newSlot()
  slot.put({ watts: 100 })
  await refuse(0)
  clock.pass(3000)
  // The trainer hasn't answered the second command within 2 s.
  clock.pass(1000)
  expect(sent).toEqual([
    [100, 0],
    [100, 1000],
    [100, 4000],
  ])
  expect(failures).toEqual(['Refused', 'Not written within 2 s'])
  slot.put({ watts: 110 })
  await take(1)
  expect(sent).toHaveLength(3)
  await refuse(2)
  expect(sent.at(-1)).toEqual([110, 4000])
  await refuse(3)
  slot.put({ watts: 120 })
  await take(4)
  clock.pass(10_000)
  expect(sent.slice(4)).toEqual([[120, 4000]])
  expect(clock.waiting).toBe(0)
})

test('commands put before the connection was lost are not sent after it', async () => {
  const { clock, sent, slot, take, refuse } = newSlot()
  slot.put({ watts: 100 })
  slot.put({ watts: 110 })
  slot.clear()
  slot.put({ watts: 200 })
  await refuse(0)
  await take(1)
  clock.pass(10_000)
  expect(sent).toEqual([
    [100, 0],
    [200, 0],
  ])
})
