import { type ComponentPropsWithRef, type FocusEvent, useId, useState } from 'react'
import {
  type FieldIcon,
  InputAndSelectLabel,
  InputAndSelectRow,
  InputAndSelectWrapper,
  InputArrowDownIcon,
  InputElement,
  InputSearchIcon,
} from './field-frame'

export interface TextInputProps extends Omit<ComponentPropsWithRef<'input'>, 'children'> {
  /** Stands inside the frame, above the text. */
  label?: string
  hasError?: boolean
  isDisabled?: boolean
  icon?: FieldIcon
  /** Of the frame. Everything else that isn't listed here goes to the input. */
  className?: string
}

/** A field for one line of text, a number or a password. */
export function TextInput({
  id,
  label,
  type = 'text',
  hasError = false,
  isDisabled = false,
  icon,
  onFocus,
  onBlur,
  className,
  ...props
}: TextInputProps) {
  const [hasFocus, setHasFocus] = useState(false)
  const ownId = useId()
  const inputId = id ?? (label ? ownId : undefined)
  const focus = (event: FocusEvent<HTMLInputElement>) => {
    onFocus?.(event)
    setHasFocus(true)
  }
  const blur = (event: FocusEvent<HTMLInputElement>) => {
    onBlur?.(event)
    setHasFocus(false)
  }
  return (
    <InputAndSelectWrapper className={className} label={label} icon={icon} hasError={hasError} hasFocus={hasFocus} isDisabled={isDisabled}>
      {label && <InputAndSelectLabel htmlFor={inputId}>{label}</InputAndSelectLabel>}
      <InputAndSelectRow>
        <InputElement
          id={inputId}
          type={type}
          disabled={isDisabled}
          aria-invalid={hasError || undefined}
          onFocus={focus}
          onBlur={blur}
          {...props}
        />
        {icon === 'search' && <InputSearchIcon />}
        {icon === 'arrow-down' && <InputArrowDownIcon />}
      </InputAndSelectRow>
    </InputAndSelectWrapper>
  )
}
