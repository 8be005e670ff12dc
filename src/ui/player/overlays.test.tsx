import type { ComponentType } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'
import { renderScene } from '../kit/gallery/render-scene'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'
import { WorkoutPlayerAudio } from './audio'
import { intervalStats } from './interval-stats'
import { IntervalSummaryOverlay } from './interval-summary'
import { sceneRide } from './scene-ride'
import { WorkoutTextOverlay } from './workout-text'

async function show(Overlay: ComponentType<{ controller: WorkoutPlayerViewModel }>, seconds: number) {
  const ride = await sceneRide(seconds)
  const lines: unknown[] = []
  const log = { logWithoutIndexing: (...line: unknown[]) => lines.push(line) }
  const page = await renderScene(() => (
    <ScreenServicesContext value={{ logger: () => log, trackClick() {} } as any}>
      <div style={{ position: 'relative', width: 600, height: 300 }}>
        <Overlay controller={ride.player} />
      </div>
    </ScreenServicesContext>
  ))
  return { ...ride, page, lines }
}

test('A dismissed text returns when its words change, short texts are larger, and clicks reach the chart below a notice', async () => {
  const { player, page } = await show(WorkoutTextOverlay, 0)
  const overlay = page.getByTestId('workoutTextOverlay')
  const { textController } = player
  textController.setInstructionalTextEnabled(true)
  const say = (text: string | null) => textController.setInstructionalTextForCurrentTick(text)
  const fontSize = () => Number.parseFloat(getComputedStyle(overlay.element()).fontSize)
  say('Relax')
  await expect.element(overlay).toBeVisible()
  await expect.poll(fontSize).toBe(30)
  await userEvent.click(overlay)
  await expect.element(overlay).not.toBeVisible()
  say('Relax')
  await expect.element(overlay).not.toBeVisible()
  say('Breathe deeply. '.repeat(30))
  await expect.element(overlay).toBeVisible()
  await expect.poll(fontSize).toBeLessThan(25)
  expect(overlay.element().scrollHeight).toBe(300)
  say(null)
  await expect.element(overlay).not.toBeVisible()
  expect(overlay.element().textContent).toContain('Breathe')

  textController.showNonInstructionalText('Workout Paused')
  await expect.element(overlay).toBeVisible()
  const { x, y } = overlay.element().getBoundingClientRect()
  expect(document.elementFromPoint(x + 300, y + 150)).toBe(overlay.element().parentElement)
})

test('When an interval ends, its summary is shown for ten seconds', async () => {
  const { page, rideOn, player } = await show(IntervalSummaryOverlay, 1070)
  const setTimeout = vi.spyOn(window, 'setTimeout')
  rideOn(1085 - player.tickToDisplay!)
  const summary = page.getByRole('status')
  await expect.element(summary).toBeVisible()
  expect(summary.element().textContent).toMatch(/^Interval CompletedThreshold 10:08:00Time19\d \/ 190Power15\dHR\d\dCadence$/)
  const [hide] = setTimeout.mock.calls.find(([, milliseconds]) => milliseconds === 10_000)!
  setTimeout.mockRestore()
  ;(hide as () => void)()
  await expect.element(page.getByTestId('intervalSummaryHeadline')).not.toBeVisible()
})

test('A ramp test shows the estimated FTP beside the figures of interval and ride', async () => {
  const ramp = { workoutId: 385142, ride: { course: { isRampTest: true } } }
  const rides = await Promise.all([sceneRide(100), sceneRide(100, ramp)])
  const [usual, ofRamp] = rides.map(({ player }) => intervalStats(player, 'default'))
  expect(usual!.map(({ label }) => label)).toEqual(['INT POW', 'INT HR', 'INT CAD', 'TSS', 'TOTAL KJ', 'NP', 'AVG POW'])
  expect(usual!.every(({ metric }) => metric! > 0)).toBe(true)
  expect(ofRamp![0]).toEqual({ label: 'LIVE FTP', metric: null, automationId: 'defaultIntervalStatsSuggestedFtp' })
})

test("Cues are played at the rider's volume, stop in a pause, and a failure doesn't disturb the ride", async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValue(new Error('No loudspeaker'))
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause')
  const cues = ({ mock }: typeof pause) => mock.contexts.map((sound) => (sound as HTMLMediaElement).dataset.cue)
  const { player, rideOn, lines } = await show(WorkoutPlayerAudio, 590)
  rideOn(600 - player.tickToDisplay!)
  expect(cues(play as any)).toEqual(['intervalUp'])
  await expect.poll(() => lines).toHaveLength(1)
  expect(lines[0]).toMatchObject(['Workout sound failed to play.', { error: { message: 'No loudspeaker' }, volume: 1 }, expect.any(Error)])
  pause.mockClear()
  player.pause()
  expect(cues(pause)).toEqual(['intervalUp', 'intervalDown'])
  play.mockRestore()
  pause.mockRestore()
})
