import { ValidateBy, type ValidationArguments } from 'class-validator'

/** A rule for a field of a `FormModel` that tells which of its messages holds. `name` is that of the rule among the field's errors. */
export function fieldRule<Form extends object>(name: string, faultOf: (value: any, form: Form) => string | null): PropertyDecorator {
  const fault = ({ value, object }: ValidationArguments) => faultOf(value, object as Form)
  const validator = {
    validate: (_: unknown, args?: ValidationArguments) => fault(args!) === null,
    defaultMessage: (args?: ValidationArguments) => fault(args!) ?? '',
  }
  return ValidateBy({ name, validator })
}

/** Blanks alone name nothing. */
export const HasText = (message: string) => fieldRule('hasText', (text: string | null) => (text?.trim() ? null : message))
