/*
 * Checks the settings page in a real browser: the level meter, the two sound tests, operation by
 * keyboard and the storing of choices. Most tests draw the whole page through a shared helper and
 * then work with its controls. The test of the recording instead drives the view model directly,
 * with a manager of its own and a faster clock. As devices and settings respond asynchronously,
 * most expectations are retried until they hold.
 */
import { when } from 'mobx'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { systemClock } from '../../../core/clock'
import { MemberRole } from '../../../enums/member'
import { AudioVideoStreamManager } from '../../../groupride/media/stream-manager'
import { renderScene } from '../../kit/gallery/render-scene'
import { testSettings } from '../test-settings'
import { AudioVideoSettingsPage } from './page'
import { SoundTests } from './sound-tests'
import { WithMedia } from './test-devices'

/**
 * Returns the settings' log and stored values next to the screen, so that a test can compare what
 * was clicked with what was stored.
 */
async function open(given = testSettings()) {
  const screen = await renderScene(() => (
    <WithMedia given={given}>
      <div style={{ height: '100vh', overflow: 'auto' }}>
        <AudioVideoSettingsPage />
      </div>
    </WithMedia>
  ))
  return { ...given, screen }
}

test('Members see the level of their microphone, and can run one test at a time', async () => {
  const { screen } = await open()
  const microphone = screen.getByTestId('testMicButton')
  const speaker = screen.getByTestId('testSpeakerButton')
  const segments = screen.getByTestId('micLevel').element().children
  // Counts by computed colour, as a segment carries no other sign of being lit. The colour has to
  // equal the green that the page uses.
  const litSegments = () => [...segments].filter((segment) => getComputedStyle(segment).backgroundColor === 'rgb(67, 159, 31)').length
  await expect.poll(litSegments).toBeGreaterThan(0)
  await speaker.click()
  await expect.element(microphone).toBeDisabled()
  // While the speaker test runs, its button has another label and another test id. The `speaker`
  // locator therefore matches again only after this click.
  await screen.getByRole('button', { name: 'Stop' }).click()
  await microphone.click()
  await expect.element(microphone).toHaveTextContent('Recording..')
  await expect.element(speaker).toBeDisabled()
})

test('A test started by keyboard can be stopped by it, and its button stays in place', async () => {
  const { screen } = await open()
  // Expecting the focus on the button with the next label shows that the element was neither
  // replaced nor disabled, as either would lose the focus.
  const press = async (name: string, next: string) => {
    const button = screen.getByRole('button', { name })
    await expect.element(button).toBeEnabled()
    ;(button.element() as HTMLElement).focus()
    await userEvent.keyboard('{Enter}')
    await expect.element(screen.getByRole('button', { name: next })).toHaveFocus()
  }
  await press('Test Speaker', 'Stop')
  await press('Stop', 'Test Speaker')
  await press('Test Mic', 'Recording..')
})

test('Members hear a recording of their microphone', async () => {
  // The volume of 0 keeps the playback silent. `addOrUpdate` stores nothing, so these values hold
  // for the whole test.
  const values = new Map<string, any>([
    ['audioInputId', 'default'],
    ['audioOutputId', 'default'],
    ['audioOutputVolume', 0],
  ])
  const settings = { value: (key: string) => values.get(key), addOrUpdate: async () => {} }
  const failures: unknown[] = []
  const log = { log: (...failure: unknown[]) => void failures.push(failure) }
  const media = new AudioVideoStreamManager(settings, { makeTaggedLogger: () => ({ ...log, logWithoutIndexing() {} }) as never })
  // Runs timers ten times as fast: a wait of 5 seconds takes half a second.
  const tests = new SoundTests(media, log, { ...systemClock, after: (time, work) => systemClock.after(time / 10, work) })
  onTestFinished(() => tests.dispose())
  tests.init()
  // Recording needs the microphone's stream, which opens some time after `init`.
  await expect.poll(() => media.microphone.offlineStream).not.toBeNull()
  // Not awaited at once, because the playback is a passing state that must be seen while the test
  // is still running. If it never came, `when` would stay pending and the test would time out.
  const done = tests.recordAudioTest()
  await when(() => tests.playingRecordedTestAudio)
  await done
  expect({ disabledButtons: tests.disabledButtons, failures }).toEqual({ disabledButtons: false, failures: [] })
})

test('Device, volume and noise gate are stored on this computer', async () => {
  // The indicator checked further down is shown to administrators only.
  const { screen, log, values } = await open(testSettings({ roles: [MemberRole.Admin] }))
  const microphone = screen.getByRole('combobox', { name: 'Microphone' })
  await expect.element(microphone).toBeEnabled()
  await microphone.selectOptions('Fake Audio Input 2')
  // What is stored is the device's id rather than its label, so the test only asks that it has
  // changed.
  await expect.poll(() => values.get('audioInputId')).not.toBe('default')
  await screen.getByRole('slider', { name: 'Output Volume' }).fill('0.3')
  await expect.poll(() => values.get('audioOutputVolume')).toBe(0.3)

  await expect.element(screen.getByTestId('noiseGateIndicator')).toBeInTheDocument()
  const manual = screen.getByRole('switch', { name: 'Manually set input sensitivity' })
  await screen.getByText('Manually set input sensitivity').click()
  await screen.getByRole('slider', { name: 'Input sensitivity' }).fill('9')
  await expect.poll(() => values.get('noiseGateThreshold')).toBe(9)
  await screen.getByText('Manually set input sensitivity').click()
  // Switching the manual setting off puts the sensitivity back from 9 to its default of 5.
  await expect.poll(() => values.get('noiseGateThreshold')).toBe(5)
  await screen.getByText('Enable Noise Gate').click()
  await expect.element(manual).not.toBeInTheDocument()
  expect(log.slice(-1)).toEqual([{ noiseGateEnabled: false }])
})
