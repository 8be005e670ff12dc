import { ValidateBy, type ValidationArguments } from 'class-validator'

/**
 * Creates a decorator that checks a field of a `FormModel`. `faultOf` returns an error message for the field's value, or null. `name` is
 * the rule's name among the field's errors.
 */
export function fieldRule<Form extends object>(name: string, faultOf: (value: any, form: Form) => string | null): PropertyDecorator {
  const fault = ({ value, object }: ValidationArguments) => faultOf(value, object as Form)
  const validator = {
    validate: (_: unknown, args?: ValidationArguments) => fault(args!) === null,
    defaultMessage: (args?: ValidationArguments) => fault(args!) ?? '',
  }
  return ValidateBy({ name, validator })
}

/** Requires a text that isn't blank. */
export const HasText = (message: string) => fieldRule('hasText', (text: string | null) => (text?.trim() ? null : message))
