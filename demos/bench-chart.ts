// Measures how smoothly the chart of a twelve-hour ride moves in a window, compared with an empty page.
import { measurePage } from './shared/measured-page'

/** Minimum frame rates of the ride's chart, as shares of the frame rate of an empty page. */
const LEAST = { marker: 0.9, riding: 0.9, size: 0.5 }
const names = { marker: 'The marker moves in each frame', riding: 'Ten seconds of riding a second', size: 'The size changes in each frame' }

await measurePage('demos/chart-page', 700, ({ width, empty, ...frames }) => {
  console.log(`Frames a second with 12 hours in four curves on ${width} pixels; an empty page has ${empty.toFixed(1)}`)
  const missed = (Object.keys(LEAST) as (keyof typeof LEAST)[]).filter((what) => {
    const share = frames[what] / empty
    console.log(`${names[what]}: ${frames[what].toFixed(1)}, which is ${share.toFixed(2)} of them (at least ${LEAST[what]})`)
    return share < LEAST[what]
  })
  return missed.length === 0
})
