// A page with the chart of a long ride. `npm run bench:chart` opens it and measures how smoothly the chart moves.
import { range } from 'd3-array'
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { WorkoutPlayerViewModel } from '../../src/player/view-model/workout-player-view-model'
import { Stage } from '../../src/ui/kit/gallery/stage'
import { WorkoutPlayerChart } from '../../src/ui/player/chart'
import { sceneRide } from '../../src/ui/player/scene-ride'
import { framesWhile, nextFrame } from '../shared/frames'

const hours = 12
const height = 560

let setWidth: (width: number) => void

function Chart({ controller }: { controller: WorkoutPlayerViewModel }) {
  const [width, set] = useState(innerWidth)
  setWidth = set
  return <WorkoutPlayerChart controller={controller} width={width} height={height} largeFont />
}

async function measure() {
  const empty = await framesWhile()

  // A workout with a new target every ten minutes. It's an hour longer than the ride.
  const blocks = range(6 * (hours + 1)).map((block) => ({ from: 600 * block, ftpPercent: block % 2 ? 60 : 90 }))
  const course = {
    sparsePoints: blocks.flatMap(({ from, ftpPercent }) => [from, from + 600].map((second) => ({ seconds: second, ftpPercent }))),
    intervals: blocks.map(({ from }) => ({ name: `${from}`, start: from, end: from + 600, isFake: false, isTest: false })),
  }
  const { player, rideOn } = await sceneRide(hours * 3600, { ride: { course } })
  const root = createRoot(document.getElementById('root')!)
  root.render(
    <Stage>
      <Chart controller={player} />
    </Stage>,
  )

  let ridden = 0
  const riding = await framesWhile((_, elapsed) => {
    for (; ridden < elapsed / 100; ridden++) rideOn(1)
  })

  player.pause()
  await nextFrame()
  const handle = document.querySelector('[role=slider]')!
  const point = (type: string, clientX: number) => handle.dispatchEvent(new PointerEvent(type, { clientX, bubbles: true }))
  // Replaces a browser method that throws for simulated pointer events, such as those of this benchmark.
  handle.setPointerCapture = () => {}
  point('pointerdown', 0)
  const marker = await framesWhile((frame) => point('pointermove', -4 * (frame % 400)))
  point('pointercancel', 0)

  const size = await framesWhile((frame) => flushSync(() => setWidth(innerWidth - (frame % 300))))
  return { width: innerWidth, ridden, empty, marker, riding, size }
}

Object.assign(globalThis, { measure })
