import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { chartsAreDrawn, renderScene } from '../../kit/gallery/render-scene'
import { WorkoutProfileChart } from './workout'

const points = [
  { seconds: 0, ftpPercent: 50 },
  { seconds: 600, ftpPercent: 70 },
  { seconds: 600, ftpPercent: 100 },
  { seconds: 1200, ftpPercent: 100 },
]
const whole = { name: 'Workout', start: 0, end: 1200 }
const threshold = { name: 'Threshold', start: 600, end: 900 }

test.each([
  ['a ramp', [whole, threshold], 300, ['00:05:00', '60%', '150', '10:00']],
  ['an interval', [whole, threshold], 620, ['00:10:20', '100%', '250', '05:00']],
  ['what follows the last interval', [whole, threshold], 1100, ['00:18:20', '100%', '250', '05:00']],
  ['a workout of one interval', [whole], 620, ['00:10:20', '100%', '250', '20:00']],
])('Pointing at %s shows its target and length', async (_, intervals, second, readings) => {
  const { container } = await renderScene(() => (
    <div style={{ width: 600 }}>
      <WorkoutProfileChart workout={{ points, intervals }} ftp={250} />
    </div>
  ))
  const chart = container.querySelector('#workoutDetailsChart')!
  await chartsAreDrawn(chart)
  await userEvent.hover(chart, { position: { x: second / 2, y: 60 } })
  await expect.poll(() => [...chart.querySelectorAll('b')].map(({ textContent }) => textContent)).toEqual(readings)
})
