import type { ComponentPropsWithRef, WheelEvent } from 'react'
import { FieldFrame, type FieldFrameProps, InputElement, useFieldId } from './field-frame'

/**
 * Props of a text field. `className` goes to the frame around it, and props that `FieldFrameProps` doesn't declare go to the `input`
 * element.
 */
export interface TextInputProps extends FieldFrameProps, Omit<ComponentPropsWithRef<'input'>, 'children' | 'className'> {}

/** A field for one line of text, a number or a password. */
export function TextInput({ id, label, type = 'text', hasError = false, isDisabled = false, icon, className, ...props }: TextInputProps) {
  const inputId = useFieldId(id, label)
  return (
    <FieldFrame id={inputId} label={label} hasError={hasError} isDisabled={isDisabled} icon={icon} className={className}>
      <InputElement
        id={inputId}
        type={type}
        disabled={isDisabled}
        aria-invalid={hasError || undefined}
        onWheel={type === 'number' ? leave : undefined}
        {...props}
      />
    </FieldFrame>
  )
}

/**
 * Takes the focus from a number field when the mouse wheel turns. Otherwise the wheel would change the number while the member scrolls the
 * page.
 */
const leave = (event: WheelEvent<HTMLInputElement>) => event.currentTarget.blur()
