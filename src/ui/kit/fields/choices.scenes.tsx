import { useState } from 'react'
import { Column, Narrow, Row } from '../gallery/layout'
import { SettingsIcon, TimeIcon } from '../icons/icons'
import { SurfaceTheme } from '../theme/theme-provider'
import { ThemeMode } from '../tokens'
import { Checkbox, type CheckboxProps } from './checkbox'
import { Radio, RadioGroup } from './radio'
import { RangeSlider, type RangeSliderProps } from './range-slider'
import { SegmentedControl, type SegmentedControlProps } from './segmented-control'
import { Toggle, type ToggleProps } from './toggle'

const Check = ({ isChecked = false, ...props }: CheckboxProps) => {
  const [isOn, setOn] = useState(isChecked)
  return <Checkbox isChecked={isOn} onChange={(event) => setOn(event.target.checked)} {...props} />
}

export const Checkboxes = () => (
  <Column style={{ width: 260 }}>
    <Check label="Show power" isChecked />
    <Check label="Show cadence, and the heart rate beside it if a strap was found" />
    <Check label="Disabled" isDisabled />
    <Check label="Disabled and checked" isDisabled isChecked />
    <Check aria-label="Without a label" />
  </Column>
)

const scopes = ['This activity only', 'This and future uncompleted activities']

export const RadioButtons = () => {
  const [scope, setScope] = useState(scopes[0])
  return (
    <Column style={{ width: 200 }}>
      <RadioGroup aria-label="What to change">
        {scopes.map((name) => (
          <Radio key={name} label={name} isChecked={name === scope} onChange={() => setScope(name)} verticalAlignment="top" />
        ))}
      </RadioGroup>
      <Radio label="Beside the middle of two lines" isChecked onChange={() => {}} />
      <Radio label="Disabled" isDisabled />
    </Column>
  )
}

const Switch = ({ isChecked = false, ...props }: ToggleProps) => {
  const [isOn, setOn] = useState(isChecked)
  return <Toggle isChecked={isOn} onChange={(event) => setOn(event.target.checked)} {...props} />
}

export const Toggles = () => (
  <Row>
    <Switch aria-label="Noise gate" />
    <Switch aria-label="Camera" isChecked />
    <Switch aria-label="Microphone" isChecked shouldShowCheckmark />
    <Switch aria-label="Disabled" isDisabled />
    <Switch aria-label="Disabled and on" isDisabled isChecked />
  </Row>
)

const sports = ['Swim', 'Bike', 'Run']

const Sports = ({ off, start = 'Bike', ...props }: SegmentedControlProps & { off?: string; start?: string }) => {
  const [sport, setSport] = useState(start)
  return (
    <SegmentedControl aria-label="Sport" {...props}>
      {sports.map((name) => (
        <SegmentedControl.Item
          key={name}
          label={name}
          isChecked={name === sport}
          isDisabled={name === off}
          onChange={() => setSport(name)}
        />
      ))}
    </SegmentedControl>
  )
}

export const SegmentedControls = () => (
  <Column style={{ width: 360, alignItems: 'stretch' }}>
    <Sports />
    <Sports variant="small" />
    <Sports stretch="fitContent" off="Run" />
    <Sports start="" />
    <SurfaceTheme mode={ThemeMode.Dark}>
      <Sports backgroundColor="blue1" selectedBackgroundColor="blue2" />
    </SurfaceTheme>
    <SegmentedControl aria-label="View" stretch="fitContent">
      <SegmentedControl.Item aria-label="Time" label={<TimeIcon />} isChecked />
      <SegmentedControl.Item aria-label="Settings" label={<SettingsIcon />} />
    </SegmentedControl>
  </Column>
)

const Slider = ({ value, ...props }: RangeSliderProps) => {
  const [now, setNow] = useState(value)
  return <RangeSlider aria-label="Level" value={now} onChange={(event) => setNow(event.target.valueAsNumber)} {...props} />
}

export const Sliders = () => (
  <Column style={{ width: 360, gap: 24 }}>
    <Slider min={0} max={100} value={75} shouldShowValue />
    <Slider min={0} max={10} step={2} value={4} showStepMarkers />
    <Slider min={0} max={10} step={2} value={0} showStepMarkers shouldShowValue />
    <Slider min={0} max={100} value={40} level="default" shouldShowValue />
    <Slider min={0} max={100} value={40} hideProgressBar />
    <Slider min={0} max={10} value={4} showStepMarkers isDisabled />
    <Slider min={5} max={5} value={5} shouldShowValue />
    <Slider min={0} max={1} step={0.01} value={0.33} shouldShowValue valueText="33%" />
    <Slider min={0} max={9} value={3} showStepMarkers shouldShowValue valueText="3" valueTextDetail="/ 9" />
  </Column>
)

export const German = () => (
  <Narrow>
    <Checkbox isChecked label="Schwellenleistungsbestimmungsergebnisse berücksichtigen" onChange={() => {}} />
    <Radio isChecked label="Trainingsbelastungsberechnungsgrundlagen" onChange={() => {}} />
    {([undefined, 'small'] as const).map((variant) => (
      <SegmentedControl key={variant ?? ''} variant={variant} aria-label="Sportart" style={{ width: '100%' }}>
        {['Radfahren', 'Schwimmen', 'Krafttraining'].map((name) => (
          <SegmentedControl.Item key={name} label={name} isChecked={name === 'Radfahren'} />
        ))}
      </SegmentedControl>
    ))}
    <Slider min={0} max={9} value={0} shouldShowValue valueText="Widerstandsstufe 0" />
    <Slider min={0} max={9} value={9} shouldShowValue valueText="Widerstandsstufe 9" />
  </Narrow>
)
