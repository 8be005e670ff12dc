import { useState } from 'react'
import { Column, Narrow } from '../../gallery/layout'
import { SearchSelect } from './search-select'
import { Select } from './select'
import { StartTimePicker } from './start-time-picker'

const intensities = ['Very Light', 'Light', 'Moderate', 'Hard', 'All Out'].map((label, value) => ({
  value,
  label,
  isDisabled: value === 4,
}))

export const PlainLists = () => (
  <Column style={{ width: 320, alignItems: 'stretch' }}>
    <Select label="Intensity" options={intensities} />
    <Select label="Intensity" options={intensities} defaultValue={2} />
    <Select label="Wrong intensity" options={intensities} defaultValue={2} hasError />
    <Select label="Disabled intensity" options={intensities} defaultValue={2} isDisabled />
    <Select aria-label="Intensity without a label" options={intensities} defaultValue={0} />
  </Column>
)

const activities = [
  { label: 'Favourites', options: ['Ride', 'Run', 'Swim'].map((label) => ({ label, value: label })) },
  { label: 'Others', options: ['Hike', 'Yoga', 'Stand-Up Paddle Boarding'].map((label) => ({ label, value: label })) },
]

export const SearchableLists = () => {
  const [chosen, choose] = useState<{ value: string } | null>(null)
  return (
    <Column style={{ width: 320, alignItems: 'stretch' }}>
      <SearchSelect label="Activity" options={activities} value={chosen} onChange={choose} />
      <SearchSelect label="Wrong activity" options={activities} defaultValue={activities[0]?.options[0]} isClearable hasError />
      <SearchSelect label="Disabled activity" options={activities} defaultValue={activities[0]?.options[0]} isDisabled />
      <SearchSelect aria-label="Activity without a label" options={activities} defaultValue={activities[0]?.options[0]} />
    </Column>
  )
}

export const StartTimes = () => {
  const [start, setStart] = useState<number | null>(null)
  return (
    <Column style={{ width: 320, alignItems: 'stretch' }}>
      <StartTimePicker value={start} onChange={setStart} />
      <StartTimePicker value={18.25 * 3_600_000} onChange={() => {}} />
    </Column>
  )
}

export const OpenList = () => (
  <div style={{ width: 320 }}>
    <SearchSelect label="Activity" options={activities} defaultValue={activities[0]?.options[1]} autoFocus menuIsOpen />
  </div>
)

const words = ['Schwellenleistungsbestimmungsverfahren', 'Trainingsbelastungsberechnungsgrundlagen'].map((label) => ({
  label,
  value: label,
}))

export const German = () => (
  <Narrow>
    <Select label="Schwellenleistungsbestimmungsverfahren" options={words} defaultValue={words[0]?.value} />
    <StartTimePicker value={18.25 * 3_600_000} onChange={() => {}} />
    <SearchSelect
      label="Trainingsbelastungsberechnungsgrundlagen"
      options={[{ label: 'Leistungsbestimmungsverfahrensbeschreibung', options: words }]}
      defaultValue={words[0]}
      isClearable
      menuIsOpen
    />
  </Narrow>
)
