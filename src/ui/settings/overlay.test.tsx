/*
 * Runs the settings in a browser and checks both what appears on screen and what gets stored.
 * Tests call `open`, which renders the overlay on top of fake settings from `testSettings` and
 * returns those fakes along with helpers. Stored changes, the success message and the restart end
 * up in `log` in the order they happen. Tests play outside events by changing the fakes, inside
 * `runInAction` where MobX has to notice the change. Rendering and saving take time, so most
 * expectations wait until they hold.
 */
import { runInAction } from 'mobx'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Locale, MemberRole } from '../../enums/member'
import { i18n } from '../../members/locale/catalog'
import { type Machine, useMachine } from '../../platform/machine'
import { renderScene } from '../kit/gallery/render-scene'
import { type SettingsNavigation, SettingsPage } from './navigation'
import { SettingsOverlay } from './overlay'
import { testSettings, WithSettings } from './test-settings'

// Set for the module, before a test renders anything. `invoke` gives the same list of one entry
// for whatever command it gets, and the cast is needed because the object has no other member of
// `Machine`.
useMachine({ invoke: async () => [{ id: 1, name: 'sync' }] } as unknown as Machine)

/**
 * The default argument is evaluated on each call, so tests that pass nothing don't share settings.
 * `navigation` is assigned in the `open` callback during rendering, which is why it's read only
 * after `renderScene` has finished.
 */
async function open(given = testSettings()) {
  let navigation: SettingsNavigation | undefined
  const screen = await renderScene(() => (
    <WithSettings given={given} relaunch={() => void given.log.push('relaunch')} open={(made) => (navigation = made).openSettings()}>
      <SettingsOverlay />
    </WithSettings>
  ))
  // Names must match exactly, since a text locator would otherwise also accept names that merely
  // contain the text.
  const control = (name: string, role: 'switch' | 'slider' | 'radio' = 'switch') => screen.getByRole(role, { name, exact: true })
  return { ...given, screen, control, navigation: navigation! }
}

test('Settings can be changed by keyboard alone, and Escape closes them', async () => {
  const { screen, control, log, navigation } = await open()
  // Key presses go to whatever has the focus, so the test waits for the first tab to have it
  // before pressing any.
  await expect.element(screen.getByRole('tab', { name: 'General' })).toHaveFocus()
  await userEvent.keyboard('{End}')
  await expect.element(screen.getByRole('tabpanel', { name: 'Keyboard Shortcuts' })).toHaveTextContent('Spacebar')
  // Home goes back to the General tab, Tab moves to the first switch of its page, and the space
  // toggles it.
  await userEvent.keyboard('{Home}{Tab} ')
  await expect.element(control('Pedal to Resume/Pause')).not.toBeChecked()
  // The first Tab reaches the switch for the text, the second the text sizes. The arrow then moves
  // the selection from Normal to Large.
  await userEvent.keyboard('{Tab}{Tab}{ArrowRight}')
  await expect.element(control('Large', 'radio')).toBeChecked()
  // Three Tabs pass the text sounds and the interval sounds and reach the volume. Each arrow
  // lowers it by a step of 0.1, so two of them lead from 0.7 to 0.5. The last Tab reaches the
  // heart rate.
  await userEvent.keyboard('{Tab}{Tab}{Tab}{ArrowLeft}{ArrowLeft}{Tab} ')
  await expect.element(control('Show Heart Rate')).not.toBeChecked()
  await userEvent.keyboard('{Escape}')
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument()
  expect(navigation.isOpen).toBe(false)
  // The volume is stored when its slider hasn't moved for a moment. That may already happen between two slow key presses.
  const volume = { intervalBeepVolume: 0.5 }
  // Compared without regard to order or additional entries, because a volume of 0.6 may have been
  // stored between the two arrow presses. The text size is stored as a number, 2 for Large.
  const changes = [{ isCadenceTriggeringPermitted: false }, { workoutTextSize: 2 }, volume, { ShowHeartRateInPlayer: false }]
  await expect.poll(() => log).toEqual(expect.arrayContaining(changes))
})

test('Changes made on another computer appear when the settings are opened', async () => {
  const given = testSettings()
  // Has to be in place before opening, because the overlay fetches the member's settings when it
  // mounts.
  Object.assign(given.elsewhere, { wheelCircumference: 2200 })
  const { screen } = await open(given)
  await expect.element(screen.getByRole('spinbutton', { name: 'Wheel Circumference' })).toHaveValue(2200)
})

test("Long names of pages aren't cut off", async () => {
  i18n.activate(Locale.Russian)
  // The active language is shared by the tests of this module, so it's set back even if this test
  // fails.
  onTestFinished(() => i18n.activate(Locale.English))
  const { screen } = await open()
  await expect.element(screen.getByRole('tab', { name: 'Групповые тренировки' })).toBeVisible()
  // Text that overflows doesn't widen its tab, so the text is measured on its own with a range. It
  // counts as cut once it reaches into the right padding: in a tab that ends at 200 with a padding
  // of 16, text may extend to 184.
  const isCut = (tab: Element) => {
    const text = document.createRange()
    text.selectNodeContents(tab)
    return text.getBoundingClientRect().right > tab.getBoundingClientRect().right - Number.parseFloat(getComputedStyle(tab).paddingRight)
  }
  expect(screen.getByRole('tab').elements().filter(isCut)).toEqual([])
})

test('Settings that have no effect at the moment are disabled', async () => {
  const { control, member } = await open()
  // Lists the disabled controls among the three. The interval sounds are included to show that
  // they stay enabled throughout, as their switch is the way to unmute them.
  const disabled = () =>
    (['Instructional Text Sounds', 'Interval Sounds', 'Sound Volume'] as const).filter((name) => {
      const element = control(name, name === 'Sound Volume' ? 'slider' : 'switch').element() as HTMLInputElement
      return element.disabled
    })
  expect(disabled()).toEqual([])
  runInAction(() => (member.isSoundMuted = true))
  await expect.poll(disabled).toEqual([])
  // Now neither kind of sound can be heard, so the volume is disabled too. Before this step the
  // text sounds still needed it.
  runInAction(() => (member.isWorkoutTextHidden = true))
  await expect.poll(disabled).toEqual(['Instructional Text Sounds', 'Sound Volume'])
  // Interval sounds are audible again, which is enough to enable the volume while the text stays
  // hidden.
  runInAction(() => (member.isSoundMuted = false))
  await expect.poll(disabled).toEqual(['Instructional Text Sounds'])
})

test('Settings that a group has in common are disabled while riding in it', async () => {
  // The power display is shown to administrators only, and it's one of the rows counted below.
  const given = testSettings({ roles: [MemberRole.Admin] })
  const { screen, control } = await open(given)
  runInAction(() => (given.room.photonClient = {}))
  // The five are pedaling to resume, showing text, text size, text sounds and the power display.
  await expect.poll(() => screen.getByText('Disabled in Group Workout').elements().length).toBe(5)
  await expect.element(control('% of FTP', 'radio')).toBeDisabled()
  await expect.element(control('Interval Sounds')).toBeEnabled()
})

test('In a language without workout instructions, only the settings for instructions are disabled', async () => {
  const { screen, control } = await open(testSettings({ hasInstructions: false, roles: [MemberRole.Admin] }))
  await expect.element(screen.getByRole('alert')).toHaveTextContent('unavailable in your selected language')
  await expect.element(control('Show Instructional Text')).toBeDisabled()
  await expect.element(control('Small', 'radio')).toBeDisabled()
  await expect.element(control('Interval Sounds')).toBeEnabled()
  await expect.element(control('% of FTP', 'radio')).toBeEnabled()
})

test("A new wheel circumference is confirmed once it's saved, and an invalid one is explained", async () => {
  const { screen, member, disk } = await open()
  const field = screen.getByRole('spinbutton', { name: 'Wheel Circumference' })
  // One below the lower limit of 900, so saving is refused and the message names the range.
  await field.fill('899')
  await userEvent.keyboard('{Enter}')
  await expect.element(screen.getByRole('alert')).toHaveTextContent('from 900 to 3000')
  // A valid number whose saving fails has to show an error as well, and no confirmation.
  disk.failure = new Error('disk full')
  await field.fill('2100')
  await userEvent.keyboard('{Tab}')
  await expect.element(screen.getByRole('alert')).toHaveTextContent('could not be saved')
  expect(screen.getByText('Saved', { exact: true }).elements()).toEqual([])
  disk.failure = null
  // Nothing is typed this time: entering and leaving the field saves the 2100 that is still in it,
  // so a failed save must not discard the number.
  await field.click()
  await userEvent.keyboard('{Tab}')
  await expect.element(screen.getByText('Saved', { exact: true })).toBeVisible()
  expect(member.wheelCircumference).toBe(2100)
})

test("Changing Bluetooth asks for a restart until it's changed back", async () => {
  const { screen, control, log } = await open()
  const notice = screen.getByRole('button', { name: /App restart required/ })
  const label = screen.getByText('Disable Bluetooth', { exact: true })
  // The accessible name of the switch includes the detail beside its label, hence the longer name.
  await expect.element(control('Disable Bluetooth Not Recommended')).toBeEnabled()
  await label.click()
  await expect.element(notice).toBeVisible()
  await label.click()
  await expect.element(notice).not.toBeInTheDocument()
  // The third click makes the setting differ again, which brings back the notice that the test
  // needs for restarting.
  await label.click()
  await notice.click()
  await expect.poll(() => log.at(-1)).toBe('relaunch')
})

/**
 * The pages that have no `isFor` condition in the overlay's table.
 */
const forAll = ['General', 'Features', 'Keyboard Shortcuts']

test.each([
  ['a member', {}, ['General', 'Group Workouts', 'Audio & Video', 'Features', 'Keyboard Shortcuts']],
  [
    'an administrator',
    { roles: [MemberRole.Admin] },
    ['General', 'Group Workouts', 'Audio & Video', 'Features', 'Keyboard Shortcuts', 'Admin'],
  ],
  ['a child', { canDoGroupWorkout: false }, forAll],
])('The pages for %s', async (_, member, expected) => {
  const { screen, navigation } = await open(testSettings(member))
  const tabs = screen.getByRole('tab')
  await expect.poll(() => tabs.elements().map(({ textContent }) => textContent)).toEqual(expected)
  // Opens the administrators' page, as if an administrator had used this window before.
  navigation.openSettings(SettingsPage.Admin)
  // Members who may not see the requested page get the first one instead of an empty panel.
  const shown = expected.includes('Admin') ? 'Admin' : 'General'
  await expect.element(screen.getByRole('tabpanel', { name: shown })).toBeVisible()
})

test('Members choose what a group sees of them', async () => {
  const { screen, control, log } = await open()
  await screen.getByRole('tab', { name: 'Group Workouts' }).click()
  await expect.element(control('Username', 'radio')).toBeChecked()
  await control('First Name', 'radio').click()
  await screen.getByText('Show Cadence').click()
  await expect.element(control('Show Cadence')).toBeChecked()
  // Compares the whole log, so it also proves that showing the page and switching tabs store
  // nothing.
  expect(log).toEqual([{ groupNameDisplay: 'firstName' }, { groupShareCadence: true }])
})

test('Administrators can reset notices that members see only once', async () => {
  const { screen, control, log, navigation } = await open(testSettings({ roles: [MemberRole.Admin] }))
  navigation.openSettings(SettingsPage.Admin)
  // Checks three kinds of switches: for a setting that shows a notice, for one that is true once the notice was seen, and for one that is
  // stored on this computer only.
  for (const name of ['Show Pedalpick Intro', 'Show Right-Click Education Pop-Up', 'Group Workout Player Guide']) {
    // The three switches start checked although their stored values differ. Switching them off
    // stores false for the first, but true for the other two, whose settings mean "seen" and
    // "hidden".
    await expect.element(control(name)).toBeChecked()
    await screen.getByText(name).click()
    await expect.element(control(name)).not.toBeChecked()
  }
  await control('Pedalpick', 'radio').click()
  await control('Plan Adaptation', 'radio').click()
  await screen.getByRole('button', { name: 'Clear Force Adaptation' }).click()
  await expect.poll(() => log.at(-1)).toBe('success: Successfully Cleared Force Adaptation')
  // Leaves out the success message, which was checked above. The three switches account for the
  // first three entries, the two choices and the button for the other four.
  expect(log.slice(0, -1)).toEqual([
    { PedalpickShowIntro: false },
    { hasViewedAppRightClickEducation: true },
    { memberSettings: { hideGroupWorkoutGuide: true } },
    { howWouldYouLikeToTrain: 'Pedalpick' },
    { howWouldYouLikeToTrain: 'PlanAdaptation' },
    { gettingStartedSkipTrainingPlan: false },
    { needsAdaptation: false },
  ])
})

test('Members who are asked about their motivation can switch that off, unless their plan uses the answers', async () => {
  const { screen, control, log, values } = await open(testSettings({ roles: [MemberRole.MotivationSurvey] }))
  await screen.getByRole('tab', { name: 'Features' }).click()
  const survey = control('Enable Motivation Survey')
  await expect.element(survey).toBeChecked()
  await screen.getByText('Enable Motivation Survey').click()
  await expect.element(survey).not.toBeChecked()
  expect(log).toEqual([{ showMotivationSurvey: false }])
  // The survey setting is switched on again, yet the switch must appear off, because it shows true
  // only if the plan may be adapted too.
  runInAction(() => values.set('showMotivationSurvey', true).set('ShowAdaptPlan', false))
  await expect.element(survey).toBeDisabled()
  await expect.element(survey).not.toBeChecked()
})
