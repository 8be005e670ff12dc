import { runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { MemberRole } from '../../enums/member'
import { renderScene } from '../kit/gallery/render-scene'
import type { SettingsNavigation } from './navigation'
import { SettingsOverlay } from './overlay'
import { testSettings, WithSettings } from './test-settings'

async function open(given = testSettings()) {
  let navigation: SettingsNavigation | undefined
  const screen = await renderScene(() => (
    <WithSettings given={given} relaunch={() => void given.log.push('relaunch')} open={(made) => (navigation = made).openSettings()}>
      <SettingsOverlay />
    </WithSettings>
  ))
  const control = (name: string, role: 'switch' | 'slider' | 'radio' = 'switch') => screen.getByRole(role, { name, exact: true })
  return { ...given, screen, control, navigation: navigation! }
}

test('The keyboard alone changes settings, and Escape closes them', async () => {
  const { screen, control, log, navigation } = await open()
  await expect.element(screen.getByRole('tab', { name: 'General' })).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(screen.getByRole('tabpanel', { name: 'Keyboard Shortcuts' })).toHaveTextContent('Spacebar')
  await userEvent.keyboard('{ArrowUp}{Tab} ')
  await expect.element(control('Pedal to Resume/Pause')).not.toBeChecked()
  await userEvent.keyboard('{Tab}{Tab}{ArrowRight}')
  await expect.element(control('Large', 'radio')).toBeChecked()
  await userEvent.keyboard('{Tab}{Tab}{Tab}{ArrowLeft}{ArrowLeft}{Tab} ')
  await expect.element(control('Show Heart Rate')).not.toBeChecked()
  await userEvent.keyboard('{Escape}')
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument()
  expect(navigation.isOpen).toBe(false)
  await expect.poll(() => log).toHaveLength(4)
  const volume = { intervalBeepVolume: 0.5 }
  expect(log).toEqual(
    expect.arrayContaining([{ isCadenceTriggeringPermitted: false }, { workoutTextSize: 2 }, volume, { ShowHeartRateInPlayer: false }]),
  )
})

test('What has no effect now can not be set', async () => {
  const { control, member } = await open()
  const disabled = () =>
    (['Instructional Text Sounds', 'Interval Sounds', 'Sound Volume'] as const).filter((name) => {
      const element = control(name, name === 'Sound Volume' ? 'slider' : 'switch').element() as HTMLInputElement
      return element.disabled
    })
  expect(disabled()).toEqual([])
  runInAction(() => (member.isSoundMuted = true))
  await expect.poll(disabled).toEqual([])
  runInAction(() => (member.isWorkoutTextHidden = true))
  await expect.poll(disabled).toEqual(['Instructional Text Sounds', 'Sound Volume'])
  runInAction(() => (member.isSoundMuted = false))
  await expect.poll(disabled).toEqual(['Instructional Text Sounds'])
})

test('In a language without instructions only their settings are out of use', async () => {
  const { screen, control } = await open(testSettings({ hasInstructions: false, roles: [MemberRole.Admin] }))
  await expect.element(screen.getByRole('alert')).toHaveTextContent('unavailable in your selected language')
  await expect.element(control('Show Instructional Text')).toBeDisabled()
  await expect.element(control('Small', 'radio')).toBeDisabled()
  await expect.element(control('Interval Sounds')).toBeEnabled()
  await expect.element(control('% of FTP', 'radio')).toBeEnabled()
})

test('A new wheel is said to be saved when it is, and a wrong one why it is not', async () => {
  const { screen, member, disk } = await open()
  const field = screen.getByRole('spinbutton', { name: 'Wheel Circumference' })
  await field.fill('899')
  await userEvent.keyboard('{Enter}')
  await expect.element(screen.getByRole('alert')).toHaveTextContent('from 900 to 3000')
  disk.failure = new Error('disk full')
  await field.fill('2100')
  await userEvent.keyboard('{Tab}')
  await expect.element(screen.getByRole('alert')).toHaveTextContent('could not be saved')
  expect(screen.getByText('Saved', { exact: true }).elements()).toEqual([])
  disk.failure = null
  await field.click()
  await userEvent.keyboard('{Tab}')
  await expect.element(screen.getByText('Saved', { exact: true })).toBeVisible()
  expect(member.wheelCircumference).toBe(2100)
})

test('Bluetooth asks for a restart while it is not as it was', async () => {
  const { screen, control, log } = await open()
  const notice = screen.getByRole('button', { name: /App restart required/ })
  const label = screen.getByText('Disable Bluetooth', { exact: true })
  await expect.element(control('Disable Bluetooth Not Recommended')).toBeEnabled()
  await label.click()
  await expect.element(notice).toBeVisible()
  await label.click()
  await expect.element(notice).not.toBeInTheDocument()
  await label.click()
  await notice.click()
  await expect.poll(() => log.at(-1)).toBe('relaunch')
})

test('The question about motivation can be switched off by those who are asked it, while it serves their plan', async () => {
  const everybody = await open()
  await expect.element(everybody.screen.getByRole('tab', { name: 'Keyboard Shortcuts' })).toBeVisible()
  expect(everybody.screen.getByRole('tab', { name: 'Features' }).elements()).toEqual([])
  await everybody.screen.unmount()

  const { screen, control, log, values } = await open(testSettings({ roles: [MemberRole.MotivationSurvey] }))
  await screen.getByRole('tab', { name: 'Features' }).click()
  const survey = control('Enable Motivation Survey')
  await expect.element(survey).toBeChecked()
  await screen.getByText('Enable Motivation Survey').click()
  await expect.element(survey).not.toBeChecked()
  expect(log).toEqual([{ showMotivationSurvey: false }])
  runInAction(() => values.set('showMotivationSurvey', true).set('ShowAdaptPlan', false))
  await expect.element(survey).toBeDisabled()
  await expect.element(survey).not.toBeChecked()
})
