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

/** Props of a list. `className` goes to the frame around the list, and props that aren't declared here go to the `select` element. */
export interface SelectProps<Value extends string | number>
  extends Omit<FieldFrameProps, 'icon'>,
    Omit<ComponentPropsWithRef<'select'>, 'value' | 'defaultValue' | 'onChange' | 'children' | 'className'> {
  options: readonly SelectOption<Value>[]
  value?: Value
  defaultValue?: Value
  onChange?: (value: Value) => void
  /** Text shown while nothing is chosen. Defaults to "Select". */
  placeholder?: string
}

/** A list of which one entry can be chosen. The operating system draws the open list, so it behaves as members are used to. */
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
        // The browser's own lists can only have texts as values, so an option's index serves as its value.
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

/** Shows the chosen entry at once, even if the parent component takes time to store it. A new `value` from the parent replaces it. */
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
  // The frame around a disabled list is pale already, so the list itself needn't be.
  '&:disabled': { opacity: 1 },
  // The open list takes its colours from these styles. Without a background, its entries would be white in dark themes, too.
  colorScheme: theme.mode,
  '& option': { backgroundColor: colorPalette[defaultSurfaceColor(theme.mode)] },
  ...(value === -1 && { color: colorPalette[fieldPlaceholderColor(theme.mode)] }),
}))
