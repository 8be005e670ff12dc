/*
 * Lays out the controls for microphone, speakers and camera, and connects them to two sources of
 * state. The stream manager holds the devices and the volume, and takes changes to them directly.
 * A view model runs the sound tests and supplies the microphone's level, which feeds both the
 * level meter and the sensitivity meter. The switches of the noise gate are stored as member
 * settings instead. Components that read observable state are observers, so the page follows the
 * devices, the level and a running test without further wiring.
 */
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { logger } from '../../../core/logging/tagged-logger'
import { one } from '../../../core/services'
import { MemberRole } from '../../../enums/member'
import { AudioVideoStreamManager } from '../../../groupride/media/stream-manager'
import { translate } from '../../../members/locale/catalog'
import { DeviceSettingKey, memberSettingDefaults } from '../../../members/setting-keys'
import { Button } from '../../kit/buttons'
import { RangeSlider } from '../../kit/fields/range-slider'
import { Select } from '../../kit/fields/select/select'
import { Toggle } from '../../kit/fields/toggle'
import { CameraIcon, InformationIcon, MicrophoneIcon, SpeakerIcon, SpeakerLowIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { colorPalette, paletteColorForMode } from '../../kit/tokens'
import { Tooltip } from '../../kit/tooltip'
import { RoleGate, useMemberSetting } from '../../shell/hooks'
import { useService, useViewModel, withScopedContainer } from '../../shell/use-view-model'
import { SettingRow, SettingsSection, ToggleRow } from '../rows'
import { InputSensitivityMeter } from './input-sensitivity'
import { messages } from './messages'
import { NoiseGateIndicator } from './noise-gate-indicator'
import { SoundTests } from './sound-tests'

/**
 * The dependencies stand in the order of the constructor's parameters. The clock, which
 * page.test.tsx passes as the third, isn't given here.
 */
const soundTests = one(SoundTests, [AudioVideoStreamManager, logger('AudioVideoStreamSettings')])

/**
 * Settings page for speakers, microphone and camera in group workouts, with buttons to test them. A choice applies at once, even during a
 * ride.
 */
export const AudioVideoSettingsPage = withScopedContainer(
  observer(() => {
    const { speakers, microphone, webcam } = useService(AudioVideoStreamManager)
    const [tests] = useViewModel(soundTests)
    // `disabledButtons` is set while either test runs, and `playingTestAudio` tells which one. If
    // both are set, the speaker test is running: the microphone's button is disabled and the
    // speaker's offers to stop. If only the first is set, the microphone test is running: its own
    // button is busy and the speaker's is disabled.
    const { disabledButtons, playingTestAudio, recordingTestAudio, playingRecordedTestAudio } = tests
    const recordingState = recordingTestAudio ? messages.recording : playingRecordedTestAudio ? messages.playing : messages.testMic
    return (
      <>
        <SettingsSection heading={translate(messages.audioSettings)} text={translate(messages.audioSettingsText)}>
          <DeviceRow icon={<MicrophoneIcon size={20} />} label={translate(messages.microphone)} device={microphone}>
            <TestButton
              testId="testMicButton"
              label={translate(recordingState)}
              explanation={translate(messages.testMicText)}
              isDisabled={disabledButtons || !microphone.availableDevices.length}
              isBusy={disabledButtons && !playingTestAudio}
              onClick={() => void tests.recordAudioTest()}
            />
          </DeviceRow>
          <LevelMeter tests={tests} />
          <NoiseGateSettings tests={tests} />
          <DeviceRow icon={<SpeakerIcon size={20} />} label={translate(messages.speaker)} device={speakers}>
            <TestButton
              testId={playingTestAudio ? 'stopSpeakerButton' : 'testSpeakerButton'}
              label={translate(playingTestAudio ? messages.stop : messages.testSpeaker)}
              explanation={translate(messages.testSpeakerText)}
              isDisabled={!playingTestAudio && (disabledButtons || !speakers.availableDevices.length)}
              onClick={() => (playingTestAudio ? tests.stopAudioTest() : void tests.playAudioTest())}
            />
          </DeviceRow>
          <SettingRow id="settingsVolumeSlider" label={translate(messages.outputVolume)}>
            <VolumeSetting value={speakers.volume} onChange={(volume) => speakers.setVolume(volume)} />
          </SettingRow>
        </SettingsSection>
        <SettingsSection heading={translate(messages.videoSettings)} text={translate(messages.videoSettingsText)}>
          <DeviceRow icon={<CameraIcon size={20} />} label={translate(messages.camera)} device={webcam} />
        </SettingsSection>
      </>
    )
  }),
)

/**
 * One row serves all three kinds of device. `children` holds the test button, which the camera's
 * row goes without.
 */
interface DeviceRowProps {
  icon: ReactNode
  label: string
  device: AudioVideoStreamManager['microphone' | 'speakers' | 'webcam']
  children?: ReactNode
}

/**
 * Within the options, `label` is the name of a device and hides the row's own `label`. An empty
 * list of devices disables the select and shows a placeholder in it.
 */
const DeviceRow = observer(({ icon, label, device, children }: DeviceRowProps) => (
  <Row>
    {icon}
    <DeviceSelect
      aria-label={label}
      options={device.availableDevices.map(({ deviceId, label }) => ({ value: deviceId, label }))}
      value={device.activeId}
      placeholder={device.availableDevices.length ? undefined : translate(messages.noneFound)}
      isDisabled={!device.availableDevices.length}
      onChange={(id) => void device.setActiveMediaDeviceAsync(`${id}`)}
    />
    {children}
  </Row>
))

interface TestButtonProps {
  testId: string
  label: string
  explanation: string
  isDisabled: boolean
  /** The test that this button starts is running. The button isn't disabled then, as it would lose the focus. */
  isBusy?: boolean
  onClick: () => void
}

/**
 * A busy button stays enabled for the browser and is only marked with `aria-disabled`, so the
 * click handler itself has to ignore clicks. During the microphone test, its button has both
 * `isDisabled` and `isBusy` set: `disabled` becomes false, the focus stays, and a click does
 * nothing. During the speaker test only `isDisabled` is set, so the same button is really
 * disabled.
 */
const TestButton = ({ testId, label, explanation, isDisabled, isBusy = false, onClick }: TestButtonProps) => (
  <Tooltip
    isToggleInteractive
    placement="top-end"
    text={explanation}
    toggleElement={
      <WideButton
        variant="secondary"
        data-testid={testId}
        disabled={isDisabled && !isBusy}
        aria-disabled={isBusy}
        onClick={() => isBusy || onClick()}
      >
        {label}
      </WideButton>
    }
  />
)

/** Microphone level at which all segments of the meter are lit. */
const loud = 100
/**
 * The level that each segment has to exceed, in steps of about 7.7. A level of 50 lights six
 * segments, as the sixth starts at 46.2 and the seventh at 53.8. The values are distinct, so they
 * also serve as React keys.
 */
const segments = Array.from({ length: 13 }, (_, index) => (loud * (index + 1)) / 13)

/**
 * The level is read here and not in the page's component, so a new level redraws the meter without
 * redrawing the whole page. It's hidden from screen readers, as it has no text to offer.
 */
const LevelMeter = observer(({ tests }: { tests: SoundTests }) => (
  <Segments data-testid="micLevel" aria-hidden>
    {segments.map((level) => (
      <Segment key={level} isLit={tests.micLevelBucket > level} />
    ))}
  </Segments>
))

const NoiseGateSettings = observer(({ tests }: { tests: SoundTests }) => {
  // The indicator below is told that the microphone is on, so its dot is red while the gate is
  // closed and green otherwise, with a yellow border while it holds.
  const { isGating, isHolding } = useService(AudioVideoStreamManager)
  const [isEnabled, enable] = useMemberSetting(DeviceSettingKey.NoiseGateEnabled)
  const [isManual, setManual] = useMemberSetting(DeviceSettingKey.ShowAudioSensitivity)
  const [, changeSensitivity] = useMemberSetting(DeviceSettingKey.NoiseGateThreshold)
  // Leaving the manual setting also restores the default threshold. Otherwise the last value of
  // the slider would stay in force although the slider is no longer shown. Switching off the noise
  // gate itself resets nothing: the manual choice and its threshold are still there when it's
  // switched on again.
  const changeManual = (isOn: boolean) => {
    void setManual(isOn)
    if (!isOn) void changeSensitivity(memberSettingDefaults[DeviceSettingKey.NoiseGateThreshold])
  }
  return (
    <>
      <ToggleRow
        id="enable-noise-gate"
        testId="noiseGateToggle"
        label={translate(messages.enableNoiseGate)}
        isOn={isEnabled}
        onChange={(isOn) => void enable(isOn)}
      />
      {isEnabled && (
        <SettingRow id="manual-sensitivity" label={translate(messages.manualSensitivity)}>
          <Controls>
            <Tooltip
              large
              ariaLabel={translate(messages.aboutSensitivity)}
              text={translate(messages.sensitivityText)}
              toggleElement={<InformationIcon size={16} />}
            />
            <RoleGate roles={MemberRole.Admin}>
              <NoiseGateIndicator isEnabled isMicrophoneOn isGating={isGating} isHolding={isHolding} />
            </RoleGate>
            <Toggle id="manual-sensitivity" isChecked={isManual} onChange={() => changeManual(!isManual)} />
          </Controls>
        </SettingRow>
      )}
      {isEnabled && isManual && <InputSensitivityMeter gain={tests.micLevelBucket} />}
    </>
  )
})

/**
 * Volume runs from 0 to 1 and is announced in percent. The rounding is needed because 0.29 * 100
 * gives 28.999999999999996. The slider's value arrives as a string, so it's converted before it's
 * passed on.
 */
const VolumeSetting = ({ value, onChange }: { value: number; onChange: (value: number) => void }) => (
  <Volume>
    <SpeakerLowIcon size={20} />
    <RangeSlider
      id="settingsVolumeSlider"
      data-testid="settingsVolumeSlider"
      min={0}
      max={1}
      step={0.01}
      value={value}
      valueText={`${Math.round(value * 100)} %`}
      onChange={({ target }) => onChange(Number(target.value))}
    />
    <SpeakerIcon size={20} />
  </Volume>
)

/**
 * Icons and buttons keep their size, so the select alone gives way when the row gets narrow.
 */
const Row = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 12, minHeight: 52, '& > svg, & > span': { flexShrink: 0 } })

/**
 * Without `minWidth: 0`, a flex item doesn't shrink below its content, and a long device name
 * could push the test button out of the row.
 */
const DeviceSelect = kitElement(Select)({ flex: 1, minWidth: 0 })

/**
 * The fixed width keeps the row steady while the label changes, for instance from "Test Mic" to
 * "Recording..". A busy button isn't natively disabled, so it needs its dimmed look from here.
 */
const WideButton = kitElement(Button)({ width: 140, '&[aria-disabled="true"]': { cursor: 'not-allowed', opacity: 0.45 } })

const Segments = kitElement('div')({ display: 'flex', gap: 4, margin: '4px 0 12px' })

/**
 * Unlit segments follow the light or dark mode, while lit ones are green in both. page.test.tsx
 * recognises lit segments by that green, so the two must change together.
 */
const Segment = kitElement('span')<{ isLit: boolean }>(({ isLit, theme: { mode } }) => ({
  flex: 1,
  height: 8,
  borderRadius: 2,
  background: isLit ? colorPalette.green : paletteColorForMode('grey12', 'grey5', mode),
}))

const Controls = kitElement('div')({ flexShrink: 0, display: 'flex', alignItems: 'center', gap: 12 })

const Volume = kitElement('div')({ flexShrink: 0, display: 'flex', alignItems: 'center', gap: 8, width: 240 })
