import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { AudioCueEmitter, type CueEvent } from './audio-cues'
import { sceneRide } from './scene-ride'

async function listen(seconds: number, screen?: Parameters<typeof sceneRide>[1]) {
  const ride = await sceneRide(seconds, screen)
  const heard: string[] = []
  const group = observable({ riders: 0 })
  const cues = new AudioCueEmitter(ride.player, group, ride.time)
  cues.cueEvents.subscribe(({ cue }: CueEvent) => heard.push(`${cue} ${ride.player.tickToDisplay}`))
  return { ...ride, heard, cues, group }
}

test('Three seconds before an interval ends, a rider hears whether the next one is harder', async () => {
  const { rideOn, heard, cues, player } = await listen(590)
  rideOn(2390)
  const expected = ['intervalUp 597', 'intervalDown 1077', 'intervalUp 1317', 'intervalDown 1797', 'intervalUp 2037', 'intervalDown 2517']
  expect(heard).toEqual(expected)
  rideOn(2997 - player.tickToDisplay!)
  expect(heard).toEqual([...expected, 'endOfWorkout 2997'])
  cues.dispose()
})

test.each([
  ['again within 3.5 seconds sounds once', 595, 1],
  ['again later sounds twice', 590, 2],
])('After a seek, a cue that is due %s', async (_, from, times) => {
  const { rideOn, heard, player, pass } = await listen(590)
  rideOn(597 - player.tickToDisplay!)
  player.pause()
  player.requestSeek(597, true)
  player.requestSeek(from, true)
  player.respondToSeekDataLossPrompt(true)
  player.play()
  pass(10)
  expect(player.tickToDisplay).toBeGreaterThan(597)
  expect(heard).toEqual(Array(times).fill('intervalUp 597'))
})

test('Texts of the workout sound unless they follow each other within 15 seconds; notices never do', async () => {
  const texts = [5, 15, 29, 44, 70].map((startTicks) => ({
    startTicks,
    durationTicks: 5,
    text: `At ${startTicks}`,
    rampTestCooldownOffset: null,
  }))
  const { rideOn, heard, player } = await listen(1, {
    ride: { course: { workoutTexts: [...texts, { ...texts[0]!, startTicks: 100, text: ' ' }] } },
  })
  player.textController.showNonInstructionalText('Workout Started')
  rideOn(120)
  expect(heard).toEqual(['text 5', 'text 44', 'text 70'])
})

test('A rider alone in a group hears when the first other rider joins', async () => {
  const { heard, group } = await listen(0)
  for (const riders of [2, 3, 0, 1]) runInAction(() => (group.riders = riders))
  expect(heard).toEqual(['join null', 'join null'])
})
