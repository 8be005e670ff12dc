import { useState } from 'react'
import { Column, Narrow } from '../gallery/layout'
import { FormInput, type FormInputProps } from './form-input'
import { Textarea, type TextareaProps } from './text-area'
import { TextInput, type TextInputProps } from './text-input'

const Input = ({ value = '', ...props }: TextInputProps) => {
  const [text, setText] = useState(value)
  return <TextInput value={text} onChange={(event) => setText(event.target.value)} {...props} />
}

export const Labelled = () => (
  <Column style={{ width: 360, alignItems: 'stretch' }}>
    <Input label="Name" value="Anna Fenn" />
    <Input label="E-Mail" type="email" placeholder="you@glimmerfenn.example" />
    <Input label="Password" type="password" value="secret" hasError />
    <Input label="FTP" type="number" value={240} isDisabled />
    <Input label="Intensity" value="Moderate" icon="arrow-down" readOnly />
  </Column>
)

export const Unlabelled = () => (
  <Column style={{ width: 360, alignItems: 'stretch' }}>
    <Input aria-label="Weight" type="number" value={68} />
    <Input aria-label="Search" icon="search" placeholder="Search workouts by their name or by what they train" />
    <Input aria-label="Weight with an error" value="-3" hasError />
    <Input aria-label="Disabled weight" value="68" isDisabled />
  </Column>
)

const Field = ({ value = '', ...props }: FormInputProps) => {
  const [text, setText] = useState(value)
  return <FormInput value={text} onChange={setText} {...props} />
}

/** Text fields for forms. A right click on one opens its menu to copy and paste. */
export const InForms = () => (
  <Column style={{ width: 360, alignItems: 'stretch' }}>
    <Field label="Room code" value="9F2C" />
    <Field label="Date" type="date" value="14/06/2026" readOnly />
  </Column>
)

const Area = ({ value = '', ...props }: TextareaProps) => {
  const [text, setText] = useState(value)
  return <Textarea value={text} onChange={(event) => setText(event.target.value)} {...props} />
}

const notes = 'Legs heavy for the first ten minutes, then fine.\nKept 85 to 90 rpm.\nThe fan makes all the difference.\nTwo bottles.'

export const Areas = () => (
  <Column style={{ width: 360, alignItems: 'stretch' }}>
    <Area label="Notes" value={notes} />
    <Area label="Description" placeholder="What should the rider know?" />
    <Area aria-label="Answer" value="Fine" rows={1} />
    <Area label="Notes with an error" value="Too long" rows={1} hasError />
    <Area label="Disabled notes" value="From the plan" rows={1} isDisabled />
  </Column>
)

export const German = () => (
  <Narrow>
    <Input label="Schwellenleistungsbestimmungsverfahren" value="Trainingsbelastungsberechnungsgrundlagen" />
    <Input label="Schwellenleistungsbestimmungsverfahren" value="Trainingsbelastungsberechnungsgrundlagen" icon="search" />
    <Field label="Schwellenleistungsbestimmungsdatum" type="date" value="14.06.2026" readOnly />
    <Area label="Schwellenleistungsbestimmungsverfahren" value="Trainingsbelastungsberechnungsgrundlagen" rows={1} />
  </Narrow>
)
