/*
 * Renders a countdown whose clock the test sets by hand, and reads the four units from the text,
 * joined by colons.
 */
import { DateTime } from 'luxon'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { useCountdown } from './countdown'

const target = DateTime.fromISO('2031-05-04T12:00:00Z')
let now = target
const Left = () => Object.values(useCountdown(target, () => now)).join(':')

test('A countdown splits the remaining time into its units, follows the clock and ends at zero', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  now = target.minus({ days: 2, minutes: 5 })
  const { container } = await render(<Left />)
  expect(container.textContent).toBe('2:0:5:0')
  // The half second is floored away, so 9.5 shows as 9. The new time appears only once the faked
  // interval has fired.
  now = target.minus({ hours: 3, seconds: 9.5 })
  vi.advanceTimersByTime(1000)
  await expect.poll(() => container.textContent).toBe('0:3:0:9')
  now = target.plus({ days: 1 })
  vi.advanceTimersByTime(1000)
  await expect.poll(() => container.textContent).toBe('0:0:0:0')
  vi.useRealTimers()
})
