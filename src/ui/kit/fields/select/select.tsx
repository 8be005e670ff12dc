import { observer } from 'mobx-react-lite'
import { type ComponentPropsWithRef, useState } from 'react'
import { translate } from '../../../../members/locale/catalog'
import { kitElement } from '../../kit-element'
import { colorPalette, defaultSurfaceColor } from '../../tokens'
import { FieldFrame, type FieldFrameProps, useFieldId } from '../field-frame'
import { fieldPlaceholderColor, fieldTextStyle } from '../field-styles'
import { messages } from '../messages'

export interface SelectOption<Value> {
  value: Value
  label: string
  isDisabled?: boolean
}

/** `className` goes to the frame, and what isn't listed here to the native list. */
export interface SelectProps<Value extends string | number>
  extends Omit<FieldFrameProps, 'icon'>,
    Omit<ComponentPropsWithRef<'select'>, 'value' | 'defaultValue' | 'onChange' | 'children' | 'className'> {
  options: readonly SelectOption<Value>[]
  value?: Value
  defaultValue?: Value
  onChange?: (value: Value) => void
  /** Shown while nothing is chosen; "Select" when missing. */
  placeholder?: string
}

/** A list of which one entry is chosen. The system draws the open list, so keys and fingers find what they know. */
export const Select = observer(function Select<Value extends string | number>({
  id,
  label,
  options,
  value,
  defaultValue,
  onChange,
  placeholder = translate(messages.select),
  hasError = false,
  isDisabled = false,
  className,
  ...props
}: SelectProps<Value>) {
  const selectId = useFieldId(id, label)
  const [chosen, choose] = useChoice(value, defaultValue)
  const index = options.findIndex((option) => option.value === chosen)
  const chooseAt = (option?: SelectOption<Value>) => {
    if (!option) return
    choose(option.value)
    onChange?.(option.value)
  }
  return (
    <FieldFrame id={selectId} label={label} hasError={hasError} isDisabled={isDisabled} className={className} icon="arrow-down">
      <SelectElement
        id={selectId}
        // Its own values are texts.
        value={index}
        disabled={isDisabled}
        aria-invalid={hasError || undefined}
        onChange={(event) => chooseAt(options[Number(event.target.value)])}
        {...props}
      >
        <option value={-1} disabled hidden>
          {placeholder}
        </option>
        {options.map((option, at) => (
          <option key={option.value} value={at} disabled={option.isDisabled}>
            {option.label}
          </option>
        ))}
      </SelectElement>
    </FieldFrame>
  )
}) as <Value extends string | number>(props: SelectProps<Value>) => React.ReactNode

/** Shows a choice at once, though its owner may take time to store it. Another `value` wins. */
function useChoice<Value>(value?: Value, defaultValue?: Value) {
  const [chosen, choose] = useState(value ?? defaultValue)
  const [known, setKnown] = useState(value)
  if (value !== known) {
    setKnown(value)
    choose(value)
  }
  return [value === known ? chosen : value, choose] as const
}

const SelectElement = kitElement('select')(fieldTextStyle, ({ value, theme }) => ({
  height: '100%',
  appearance: 'none',
  cursor: 'inherit',
  // The frame fades both.
  '&:disabled': { opacity: 1 },
  // The open list takes its colours from here, but has white behind entries without a ground, in dark themes too.
  colorScheme: theme.mode,
  '& option': { backgroundColor: colorPalette[defaultSurfaceColor(theme.mode)] },
  ...(value === -1 && { color: colorPalette[fieldPlaceholderColor(theme.mode)] }),
}))
