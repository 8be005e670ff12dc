/*
 * Renders the sections for workout options and for equipment. Most values are read from
 * `SettingsStore` inside observer components and go back through its update methods, while the
 * heart rate and the power display are single member settings behind `useMemberSetting`. A row's
 * `onChange` passes the new value on, and the row then shows whatever the store or setting holds,
 * so the switches keep no state here. Some rows share the group rule, which disables them and
 * supplies the explaining text. The wheel circumference takes two steps: typing updates the
 * store's model, and leaving the field or pressing Enter saves it.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { systemClock } from '../../core/clock'
import { MemberRole, WorkoutTextSize } from '../../enums/member'
import { translate } from '../../members/locale/catalog'
import { TranslationService } from '../../members/locale/language-services'
import { MemberSettingKey, PowerDisplayMode } from '../../members/setting-keys'
import { MAX_WHEEL_CIRCUMFERENCE_MM, MIN_WHEEL_CIRCUMFERENCE_MM } from '../../members/wheel'
import { InlineNotification } from '../kit/feedback/inline-notification'
import { SavedConfirmation } from '../kit/feedback/saved-confirmation'
import { ValidatedField } from '../kit/fields/form/validated-field'
import { RangeSlider } from '../kit/fields/range-slider'
import { TextInput } from '../kit/fields/text-input'
import { WarningIcon } from '../kit/icons/icons'
import { kitElement } from '../kit/kit-element'
import { Paragraph } from '../kit/text'
import { groupRoomOf } from '../player/group/room'
import { RoleGate, useMemberSetting } from '../shell/hooks'
import { useService, useServices } from '../shell/use-view-model'
import { messages } from './messages'
import { ChoiceRow, SettingRow, SettingsSection, ToggleRow } from './rows'
import { SettingsStore } from './settings-store'

/** Settings page for what the player shows during a ride, for its sounds, and for the member's equipment. */
export const GeneralSettingsPage = () => (
  <>
    <WorkoutOptions />
    <EquipmentSettings />
  </>
)

/** Returns whether the member is riding in a group, which locks some settings, and the text that explains it. */
function useGroupRule() {
  // Has to be read while an observer component renders, since MobX tracks only what is read then.
  // Both callers are observers.
  const { photonClient } = groupRoomOf(useServices())
  const isInGroup = photonClient !== undefined
  // Outside a group `detail` is undefined, so callers can pass it on without a condition of their
  // own.
  return { isInGroup, detail: isInGroup ? translate(messages.disabledInGroup) : undefined }
}

/**
 * The store keeps the text and sound options as "hidden" and "muted", while the switches show the
 * opposite. Both `isOn` and the saved value are therefore negated: switching the interval sounds
 * on saves `isSoundMuted` as false. Negating only one of the two would make a switch jump back.
 */
const WorkoutOptions = observer(() => {
  const { isInGroup, detail } = useGroupRule()
  const store = useService(SettingsStore)
  const { hasInstructionsForCurrentLanguage: hasTexts } = useService(TranslationService)
  const [isHeartRateShown, showHeartRate] = useMemberSetting(MemberSettingKey.ShowHeartRateInPlayer)
  const { isCadenceTriggeringPermitted, isWorkoutTextHidden, workoutTextSize, isWorkoutTextSoundMuted, isSoundMuted } = store
  // Covers both reasons for missing text: the member hides it, or the current language has none.
  // The switch for the text itself must check `hasTexts` instead, because with this flag it would
  // be disabled as soon as it's switched off, and could never be switched on again.
  const isWithoutText = isWorkoutTextHidden || !hasTexts
  const sizes = [
    { id: 'size_small', label: translate(messages.small), value: WorkoutTextSize.Small },
    { id: 'size_medium', label: translate(messages.normal), value: WorkoutTextSize.Medium },
    { id: 'size_large', label: translate(messages.large), value: WorkoutTextSize.Large },
  ]
  // The volume applies to interval sounds and text sounds, so its slider is disabled only when
  // both are silent. With `isSoundMuted` true and audible text sounds it stays enabled; hiding the
  // text as well disables it. A slider reports many values during one drag, which is why it uses
  // `updateAndSaveAtRest` and the switches don't. A volume of 0.5 is announced as "50 %".
  return (
    <SettingsSection heading={translate(messages.workoutOptions)} text={translate(messages.workoutOptionsText)}>
      <ToggleRow
        id="pedal-to-pause"
        testId="pedalPlayPauseToggle"
        label={translate(messages.pedalToResume)}
        detail={detail}
        isDisabled={isInGroup}
        isOn={isCadenceTriggeringPermitted}
        onChange={(isOn) => void store.updateAndSave('isCadenceTriggeringPermitted', isOn)}
      />
      {!hasTexts && <InlineNotification type="error" size="small" text={translate(messages.noInstructions)} />}
      <ToggleRow
        id="show-instructions"
        testId="workoutTextToggle"
        label={translate(messages.showText)}
        detail={detail}
        isOn={!isWorkoutTextHidden}
        isDisabled={isInGroup || !hasTexts}
        onChange={(isOn) => void store.updateAndSave('isWorkoutTextHidden', !isOn)}
      />
      <ChoiceRow
        id="text-size"
        label={translate(messages.textSize)}
        detail={detail}
        choices={sizes}
        chosen={workoutTextSize}
        isDisabled={isInGroup || isWithoutText}
        onChange={(size) => void store.updateAndSave('workoutTextSize', size)}
      />
      <ToggleRow
        id="text-sounds"
        testId="instructionalTextSoundsToggle"
        label={translate(messages.textSounds)}
        detail={detail}
        isOn={!isWorkoutTextSoundMuted}
        isDisabled={isInGroup || isWithoutText}
        onChange={(isOn) => void store.updateAndSave('isWorkoutTextSoundMuted', !isOn)}
      />
      <ToggleRow
        id="interval-sounds"
        testId="intervalSoundsToggle"
        label={translate(messages.intervalSounds)}
        isOn={!isSoundMuted}
        onChange={(isOn) => void store.updateAndSave('isSoundMuted', !isOn)}
      />
      <SettingRow id="soundVolumeSlider" label={translate(messages.volume)}>
        <Slider
          id="soundVolumeSlider"
          data-testid="soundVolumeSlider"
          min={0}
          max={1}
          step={0.1}
          value={store.intervalBeepVolume}
          valueText={`${Math.round(store.intervalBeepVolume * 100)} %`}
          isDisabled={isSoundMuted && (isWithoutText || isWorkoutTextSoundMuted)}
          onChange={({ target }) => store.updateAndSaveAtRest('intervalBeepVolume', Number(target.value))}
        />
      </SettingRow>
      <ToggleRow
        id="show-heart-rate"
        testId="showHeartRate"
        label={translate(messages.showHeartRate)}
        isOn={isHeartRateShown}
        onChange={(isOn) => void showHeartRate(isOn)}
      />
      <RoleGate roles={MemberRole.Admin}>
        <PowerDisplay />
      </RoleGate>
    </SettingsSection>
  )
})

/**
 * A component of its own, so that its hooks belong to what `RoleGate` wraps and don't run for
 * members to whom the gate shows nothing.
 */
const PowerDisplay = observer(() => {
  const { isInGroup, detail } = useGroupRule()
  // A value other than `PercentFtp`, including a missing one, is shown as `Watts`, so one of the
  // two choices is selected in each case. Nothing is written until the member chooses.
  const [mode, changeMode] = useMemberSetting(MemberSettingKey.PowerDisplayMode)
  const { Watts, PercentFtp } = PowerDisplayMode
  return (
    <ChoiceRow
      id="power-display"
      label={translate(messages.powerDisplay)}
      detail={detail}
      isDisabled={isInGroup}
      choices={[
        { id: 'power_display_watts', label: translate(messages.wattage), value: Watts },
        { id: 'power_display_percent_ftp', label: translate(messages.percentOfFtp), value: PercentFtp },
      ]}
      chosen={mode === PercentFtp ? PercentFtp : Watts}
      onChange={(chosen) => void changeMode(chosen)}
    />
  )
})

/**
 * Bluetooth has its own update method, because a change to it can call for a restart. Its switch
 * stays disabled until the store knows the current state, as it would otherwise show a guess.
 */
const EquipmentSettings = observer(() => {
  const store = useService(SettingsStore)
  // Used twice: as the visible detail of the row and as the slider's `valueText`, so both name the
  // same number of seconds.
  const smoothing = translate(messages.seconds, { seconds: store.powerSmoothingPeriod })
  return (
    <SettingsSection heading={translate(messages.equipment)} text={translate(messages.equipmentText)}>
      <SettingRow id="powerSmoothingSlider" label={translate(messages.powerSmoothing)} detail={smoothing}>
        <Slider
          id="powerSmoothingSlider"
          data-testid="powerSmoothingSlider"
          min={0}
          max={30}
          value={store.powerSmoothingPeriod}
          valueText={smoothing}
          onChange={({ target }) => store.updateAndSaveAtRest('powerSmoothingPeriod', Number(target.value))}
        />
      </SettingRow>
      <WheelCircumference />
      <ToggleRow
        id="disable-bluetooth"
        testId="disableBluetoothToggle"
        label={translate(messages.disableBluetooth)}
        detail={
          <>
            <WarningIcon size={12} />
            {translate(messages.notRecommended)}
          </>
        }
        isOn={store.disableBluetooth}
        isDisabled={!store.isBluetoothKnown}
        onChange={(isOn) => void store.updateDisableBluetooth(isOn)}
      />
      {store.usesAppDeviceLayer && <Paragraph>{translate(messages.updatedDevices)}</Paragraph>}
    </SettingsSection>
  )
})

/** Milliseconds for which "Saved" is shown. */
const savedTime = 5000

const WheelCircumference = observer(() => {
  const store = useService(SettingsStore)
  // The initializer function runs only for the first render, so one confirmation with its timer
  // lasts as long as the component.
  const [saved] = useState(() => new SavedConfirmation(systemClock, savedTime))
  // Disposes of the confirmation on unmount. The method is handed over without its object, so it
  // has to work without being called on `saved`.
  useEffect(() => saved.dispose, [saved])
  // Runs on Enter and again when the field loses focus. "Saved" appears only if the store reports
  // success; otherwise `ValidatedField` shows the store's error for this field.
  const save = async () => {
    if (await store.saveWheelCircumference()) saved.set(true)
  }
  // Hides "Saved" first, because the text being typed isn't stored yet. An emptied field gives
  // `Number('')`, which is 0, and the field shows 0 as empty text, so the placeholder appears
  // instead of a digit the member would have to delete.
  const change = (text: string) => {
    saved.set(false)
    store.updateModel('wheelCircumference', Number(text))
  }
  return (
    <SettingRow id="wheel-circumference" label={translate(messages.wheelCircumference)} detail={translate(messages.millimeters)}>
      <WheelField>
        <ValidatedField field="wheelCircumference" viewModel={store} saved={saved.shown} savedPosition={[5, 16]}>
          <TextInput
            id="wheel-circumference"
            type="number"
            min={MIN_WHEEL_CIRCUMFERENCE_MM}
            max={MAX_WHEEL_CIRCUMFERENCE_MM}
            placeholder="0"
            value={store.wheelCircumference || ''}
            hasError={store.getError('wheelCircumference') !== undefined}
            onChange={({ target }) => change(target.value)}
            onBlur={() => void save()}
            onKeyDown={({ key }) => key === 'Enter' && void save()}
          />
        </ValidatedField>
      </WheelField>
    </SettingRow>
  )
})

/**
 * Declared below the components that use it. That works because they read it when they render,
 * after the module has been evaluated.
 */
const Slider = kitElement(RangeSlider)({ flexShrink: 0, width: 200 })

/** Field for the wheel circumference. When it's focused, the page scrolls far enough to show the error message below it. */
const WheelField = kitElement('div')({ flexShrink: 0, width: 200, '& input': { scrollMarginBottom: 100 } })
