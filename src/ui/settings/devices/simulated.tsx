/*
 * Lets a member create, edit, switch on and delete simulated devices. The list gets its devices
 * from the shared manager and passes the same objects on to the cards and the form, so an edit in
 * the form shows in the list while both are open. Cards and shortcuts act through the manager,
 * while the form loads a new configuration into the device and then has the manager save. Nothing
 * waits for these calls: the screen follows the observable state instead.
 */
import styled from '@emotion/styled'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { type SimulatedDeviceConfig, withSensorType } from '../../../devices/model/simulated/config'
import type { SimulatedBleDevice } from '../../../devices/model/simulated/device'
import { SimulatedDeviceManager } from '../../../devices/model/simulated/manager'
import { SensorType } from '../../../enums/devices'
import { WorkoutRecordMlClassificationType as Outcome } from '../../../enums/progression'
import { Button } from '../../kit/buttons'
import { SegmentedControl } from '../../kit/fields/segmented-control'
import { Select } from '../../kit/fields/select/select'
import { TextInput } from '../../kit/fields/text-input'
import { Toggle } from '../../kit/fields/toggle'
import { SensorTypeIcon, sensorTypeIcons } from '../../kit/icons/device-icons'
import { BluetoothIcon, PlusIcon, TrashIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { SidePanelFooter } from '../../kit/side-panel/panel-parts'
import { useSidePanelService } from '../../kit/side-panel/side-panel-context'
import { SidePanelLink } from '../../kit/side-panel/side-panel-link'
import { oneLine, Paragraph } from '../../kit/text'
import { paletteColorForMode } from '../../kit/tokens'
import { useService } from '../../shell/use-view-model'
import { deviceTypeLabel } from './device-signs'
import { Scrolling } from './help/help-text'

// Panels for simulated devices, with which the application can be tried without a trainer. They are in English only, like all tools for
// administrators.

const { Cadence, HeartRate, Power, Speed, SpeedCadence, Trainer } = SensorType

/**
 * Shared by the links to the shortcuts and to the form, so that both open on the same side in the
 * same size. `as const` keeps the texts as literal types.
 */
const besidePanel = { slideOutSide: 'left', size: 'medium' } as const

/** Lists the simulated devices that the member has created. Shown in a medium side panel. */
export const SimulatedDevicesPanel = observer(() => {
  const manager = useService(SimulatedDeviceManager)
  // Cards are keyed by id, since names can be edited and may occur twice. With the name as key,
  // React would build a new card on each letter typed.
  return (
    <Panel data-testid="simulatedDevicesPanel">
      <SidePanelHeading headline="Simulated Devices" />
      <Scrolling>
        {manager.devices.map((device) => (
          <SimulatedDeviceCard key={device.config.id} device={device} />
        ))}
      </Scrolling>
      <SidePanelFooter>
        <SidePanelLink component={UiTestShortcuts} config={besidePanel}>
          <SmallButton variant="secondary" level="small">
            UI Test Shortcuts
          </SmallButton>
        </SidePanelLink>
        <SmallButton level="small" data-testid="addDeviceButton" onClick={() => void manager.addNewDevice()}>
          <PlusIcon />
          Add Device
        </SmallButton>
      </SidePanelFooter>
    </Panel>
  )
})

/** Buttons that add the simulated devices which UI tests need. Shown in a panel beside the side panel. */
const UiTestShortcuts = observer(() => {
  const manager = useService(SimulatedDeviceManager)
  const { closeSlideOut } = useSidePanelService()
  // Makes a button that runs one action and closes the panel. The text is also the React key, so
  // it has to be unique among the shortcuts.
  const shortcut = (text: string, act: () => Promise<unknown>) => (
    <SmallButton
      key={text}
      variant="secondary"
      level="small"
      stretch="fullWidth"
      onClick={() => {
        // The action is started but not awaited, so the panel closes at once and the list shows
        // the result when it is there.
        void act()
        closeSlideOut()
      }}
    >
      {text}
    </SmallButton>
  )
  // The labels of the first four buttons are the enum's own names: `SensorType[Power]` gives
  // `Power`. UI tests find the buttons by these texts.
  return (
    <>
      <SidePanelHeading headline="UI Test Shortcuts" collapse />
      <Scrolling>
        {[Trainer, Power, HeartRate, SpeedCadence].map((type) => shortcut(SensorType[type], () => manager.addNewDevice(type)))}
        {shortcut('Clear All', () => manager.removeAllDevices())}
      </Scrolling>
    </>
  )
})

/**
 * One row of the list. The toggle and the delete button stand beside the link, not inside it, so
 * pressing them doesn't open the form.
 */
const SimulatedDeviceCard = observer(({ device }: { device: SimulatedBleDevice }) => {
  const manager = useService(SimulatedDeviceManager)
  const sidePanel = useSidePanelService()
  // Taken from the configuration during render, so that the observer notices when the form or the
  // manager changes it.
  const { id, name, sensorType, discovered: isOn } = device.config
  const remove = () => {
    // Closes the panel beside the list first, as it may show the settings of this device.
    sidePanel.closeSlideOut()
    void manager.removeDevice(id)
  }
  // Names the toggle after the device for screen readers. A device with id 3 has the toggle
  // `device-3`, labelled by `device-3-label`.
  const labelId = `device-${id}-label`
  // The test id of the delete button drops the name from the first `#` on: `SimPower#4K71` becomes
  // `SimPowerDelete`. The spoken label keeps the full name, which tells devices of the same kind
  // apart.
  return (
    <Card data-testid="simulatedDeviceCard">
      <SidePanelLink asButton component={SimulatedDeviceEditor} props={{ device }} config={besidePanel} style={cardLinkStyle}>
        <SensorTypeIcon sensor={sensorType} size={16} />
        <Texts>
          <Name id={labelId} tag="div" level="small" weight="semibold">
            {name}
          </Name>
          <Kind>
            <BluetoothIcon size={12} />
            <Paragraph tag="span" level="micro">
              {deviceTypeLabel({ isController: false, sensorType })}
            </Paragraph>
          </Kind>
        </Texts>
      </SidePanelLink>
      <Toggle
        id={`device-${id}`}
        aria-labelledby={labelId}
        data-testid={`deviceToggle${isOn ? 'Checked' : 'UnChecked'}`}
        isChecked={isOn}
        onChange={() => void (isOn ? manager.turnOffDevice(id) : manager.turnOnDevice(id))}
      />
      <Button
        variant="secondary"
        level="large"
        isSquare
        aria-label={`Delete ${name}`}
        data-testid={`${name.replace(/#.*/, '')}Delete`}
        onClick={remove}
        style={{ border: 'none' }}
      >
        <TrashIcon color="red" />
      </Button>
    </Card>
  )
})

interface SimulatedDeviceEditorProps {
  /**
   * Changed in place, not copied, so there is nothing to submit or to discard when the form
   * closes.
   */
  device: SimulatedBleDevice
  /** Hides the settings of the simulated device that mustn't change during a ride. */
  isInWorkoutPlayer?: boolean
}

/** Form for a simulated device. Changes apply at once. Shown beside the list of simulated devices, or in a side panel during a ride. */
export const SimulatedDeviceEditor = observer(({ device, isInWorkoutPlayer = false }: SimulatedDeviceEditorProps) => {
  const manager = useService(SimulatedDeviceManager)
  const { closeSidePanel } = useSidePanelService()
  // This is the configuration as of this render, good for showing values. Handlers read
  // `device.config` again, as it may have been replaced by then.
  const { config } = device
  const { name, sensorType, supportsPower, supportsSpeed, supportsCadence, useErgFollow } = config
  // Starts from the latest configuration of the simulated device, which may have changed since: the list beside this form and the workout
  // change it, too.
  const change = (changes: Partial<SimulatedDeviceConfig>) => {
    // Lays the changes over all other values. If the list has just switched the device on, `{
    // powerToReport: 0 }` changes the power and leaves `discovered` true. The load has to come
    // before the save, which gets no arguments and so depends on what the devices hold by then.
    device.loadConfig({ ...device.config, ...changes })
    void manager.save()
  }
  // `useErgFollow` counts for trainers only. A power meter that still has it set shows the field
  // for a fixed power, not the classification.
  const followsTargets = sensorType === Trainer && useErgFollow
  // A heart rate sensor has one figure and none of the switches. For other types, each switch
  // reveals the matching field. Power has two forms: a trainer that follows its targets gets the
  // ride classification, and a device with a fixed power gets a number. Without support for power,
  // neither is shown.
  return (
    <>
      <SidePanelHeading
        headline={`Edit ${name}`}
        icon={sensorTypeIcons[sensorType]}
        collapse
        backAction={(event) => {
          // Beside the list, the heading's usual back action is left to run. During a ride the
          // form is itself the side panel, so the usual action is prevented and the whole panel is
          // closed.
          if (!isInWorkoutPlayer) return
          event.preventDefault()
          closeSidePanel()
        }}
      />
      <Scrolling>
        <TextInput
          id="device-name"
          label="Device Name"
          isDisabled={isInWorkoutPlayer}
          value={name}
          onChange={({ target }) => change({ name: target.value })}
        />
        <Select
          id="sensor-type"
          label="Sensor Type"
          isDisabled={isInWorkoutPlayer}
          value={sensorType}
          options={sensorTypes}
          onChange={(type) => change(withSensorType(device.config, type))}
        />
        {sensorType === HeartRate ? (
          <Figure
            id="set-heart-rate"
            label="Heart rate"
            value={config.heartRateToReport}
            onChange={(heartRateToReport) => change({ heartRateToReport })}
          />
        ) : (
          <>
            <Switch id="supports-power" isOn={supportsPower} onChange={(supportsPower) => change({ supportsPower })}>
              Supports Power
            </Switch>
            {supportsPower && sensorType === Trainer && (
              <SegmentedControl variant="small" aria-label="Power follows">
                <SegmentedControl.Item
                  id="static"
                  label="Static"
                  isChecked={!useErgFollow}
                  onChange={() => change({ useErgFollow: false })}
                />
                <SegmentedControl.Item
                  id="erg-follow"
                  label="ERG Follow"
                  isChecked={useErgFollow}
                  onChange={() => change({ useErgFollow: true })}
                />
              </SegmentedControl>
            )}
            {supportsPower && followsTargets && (
              <Select
                id="ride-classification"
                label="Ride Classification"
                value={config.classification}
                options={outcomes}
                onChange={(classification) => change({ classification })}
              />
            )}
            {supportsPower && !followsTargets && (
              <Figure id="set-power" label="Power" value={config.powerToReport} onChange={(powerToReport) => change({ powerToReport })} />
            )}
            <Switch id="supports-speed" isOn={supportsSpeed} onChange={(supportsSpeed) => change({ supportsSpeed })}>
              Supports Speed
            </Switch>
            {supportsSpeed && (
              <Figure id="set-speed" label="Speed" value={config.speedToReport} onChange={(speedToReport) => change({ speedToReport })} />
            )}
            <Switch id="supports-cadence" isOn={supportsCadence} onChange={(supportsCadence) => change({ supportsCadence })}>
              Supports Cadence
            </Switch>
            {supportsCadence && (
              <Figure
                id="set-cadence"
                label="Cadence"
                value={config.cadenceToReport}
                onChange={(cadenceToReport) => change({ cadenceToReport })}
              />
            )}
          </>
        )}
      </Scrolling>
    </>
  )
})

/**
 * The choices in the order in which the form lists them. The form can use this constant from
 * further up because it reads it only when it renders, after the module has loaded.
 */
const sensorTypes = [
  { value: Power, label: 'Power' },
  { value: Trainer, label: 'Trainer' },
  { value: HeartRate, label: 'Heart Rate' },
  { value: SpeedCadence, label: 'Speed - Cadence' },
  { value: Speed, label: 'Speed' },
  { value: Cadence, label: 'Cadence' },
]

/**
 * The labels are the enum's own names, so `Outcome.Pass` appears as `Pass`.
 */
const outcomes = [Outcome.Pass, Outcome.SuperPass, Outcome.Struggle, Outcome.Fail].map((value) => ({ value, label: Outcome[value] }))

interface FigureProps {
  id: string
  label: string
  /**
   * Both null and 0 leave the field empty, so that the placeholder 0 shows and a new number can be
   * typed without deleting a digit first.
   */
  value: number | null
  /**
   * Gets a number even for an empty field, since `Number('')` is 0. Browsers also report an empty
   * text for an unfinished entry in a number field, such as a lone minus sign, so that counts as 0
   * as well.
   */
  onChange: (value: number) => void
}

/** Field for a number. An empty field counts as 0. */
const Figure = ({ value, onChange, ...props }: FigureProps) => (
  <TextInput
    {...props}
    type="number"
    min={1}
    placeholder="0"
    value={value || ''}
    onChange={({ target }) => onChange(Number(target.value))}
  />
)

interface SwitchProps {
  /**
   * Connects the label with the toggle, so it must be unique on the page, including the toggles in
   * the list beside the form.
   */
  id: string
  isOn: boolean
  /**
   * Receives the state to change to, not the current one.
   */
  onChange: (isOn: boolean) => void
  children: ReactNode
}

/**
 * Keeps no state of its own: the toggle moves only once the parent passes a new `isOn`.
 */
const Switch = ({ id, isOn, onChange, children }: SwitchProps) => (
  <SwitchRow htmlFor={id}>
    <Paragraph tag="span">{children}</Paragraph>
    <Toggle id={id} isChecked={isOn} onChange={() => onChange(!isOn)} />
  </SwitchRow>
)

/**
 * `minHeight: 0` lets the column shrink to the space it has, so that the list scrolls and the
 * footer stays in view.
 */
const Panel = kitElement('div')({ display: 'flex', flex: 1, flexDirection: 'column', minHeight: 0 })

/**
 * Keeps the small look but at least the height of the rows and links, so that it is just as easy
 * to hit.
 */
const SmallButton = styled(Button)({ minHeight: 44 })

/**
 * A function, because the background depends on the theme's mode and has to be chosen when the
 * card renders.
 */
const Card = kitElement('div')(({ theme }) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 8,
  minHeight: 60,
  paddingInlineStart: 12,
  background: paletteColorForMode('grey14', 'grey4', theme.mode),
}))

/**
 * The link takes the width that the toggle and the delete button leave. `minWidth: 0` lets it
 * become narrower than its content. Without it, a long name would push those two out of the card.
 */
const cardLinkStyle = { display: 'flex', flex: 1, alignItems: 'center', gap: 12, minWidth: 0, minHeight: 44 }

/**
 * Needs its own `minWidth: 0`, as it is a flex item inside the link. If either of the two lacked
 * it, a long name couldn't be held to the width of the card.
 */
const Texts = kitElement('div')({ minWidth: 0 })

const Name = styled(Paragraph)(oneLine)

const Kind = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 4 })

/**
 * A label, so that a press anywhere on the row, text included, works the toggle named in
 * `htmlFor`.
 */
const SwitchRow = kitElement('label')({ display: 'flex', alignItems: 'center', justifyContent: 'space-between', minHeight: 44 })
