import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ActivityStatusService } from '../../api/activity-status'
import { OnlineService } from '../../api/online'
import { ready } from '../../core/services'
import { MemberRole } from '../../enums/member'
import { ProgressionId } from '../../enums/progression'
import { PostWorkoutServices } from '../../postride/flow'
import { flowServices } from '../../postride/test-flow'
import { renderScene } from '../kit/gallery/render-scene'
import { groupSceneRide, TestRoom } from '../player/group/test-room'
import { RideScreen } from '../player/test-screen'
import { standIn } from '../settings/devices/test-devices'
import { NavigationHistory } from '../shell/navigation-history'
import { servicesAfterRide } from './test-window'

/** Simulates a member who finishes a ride in a group. */
async function finish({ isOnline = true } = {}) {
  const ride = await groupSceneRide(60, { progressionId: ProgressionId.Threshold })
  const room = new TestRoom()
  const { services, told } = flowServices({ clock: ride.time })
  const opened: string[] = []
  const page = await renderScene(() => (
    <RideScreen
      player={ride.player}
      room={room}
      services={[
        ...servicesAfterRide({ roles: [MemberRole.Admin] }),
        ready(services, PostWorkoutServices),
        standIn(ActivityStatusService, { waitForStatus: async () => ({ id: 5 }) as any }),
        standIn(OnlineService, { isOnline } as object),
        standIn(NavigationHistory, { lastScreen: null, replace: (path: string) => void opened.push(path) } as object),
      ]}
    />
  ))
  ride.player.pause()
  ride.player.save()
  await expect.element(page.getByText('Analyzing Workout...').first()).toBeVisible()
  ride.time.pass(1000)
  await expect.element(page.getByText('Workout Completed!')).toBeVisible()
  return { ...ride, ...page, room, told, opened }
}

test('Leaving a group after the ride shows its survey, and then the levels rising from those before the ride', async () => {
  const { room, told, opened, getByTestId, getByRole, getByText } = await finish()
  // The microphone stays on until the member leaves, so that they can talk to the other riders.
  expect(room.mediaDeviceHandler.microphone.isOn).toBe(true)
  await userEvent.click(getByTestId('endWorkoutButton'))
  expect(room.mediaDeviceHandler.microphone.isOn).toBe(false)
  await userEvent.click(getByText('Hard', { exact: true }))
  await userEvent.click(getByRole('button', { name: 'Submit' }))
  await userEvent.click(getByRole('button', { name: 'Next' }))
  // The member has given no reason for "Hard", so the article about sleep is recommended.
  await expect.element(getByRole('link', { name: 'Sleep and Training' })).toBeVisible()
  await userEvent.click(getByRole('button', { name: 'Continue' }))
  await expect.poll(() => opened).toEqual(['/webview/calendar?activityId=5'])
  const toldOf = (what: string) => (told as unknown[][]).filter(([first]) => first === what)
  expect(toldOf('answer')).toEqual([['answer', 'ride', 3, null, null]])
  expect(toldOf('levels')[0]![2]).toMatchObject([{ fromProgressionLevel: 4.8, toProgressionLevel: 5.2 }, [{}, {}]])
  // Synchronisation got two messages: to pause while the survey was open, and to go on after it.
  expect(toldOf('eliciting-user-input')).toHaveLength(2)
})

test('Without a connection the survey is skipped', async () => {
  const { opened, getByTestId } = await finish({ isOnline: false })
  await userEvent.click(getByTestId('endWorkoutButton'))
  await expect.poll(() => opened).toEqual(['/webview/calendar'])
})
