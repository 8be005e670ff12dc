import { type ValidationError, type ValidatorOptions, validate, validateSync } from 'class-validator'
import { DateTime, Duration } from 'luxon'
import { computed, makeObservable, observable, observableRef, runInAction } from 'mobx'
import { createElement, type ReactNode } from 'react'
import { translate } from '../../members/locale/catalog'
import { InlineElementText } from './inline-element-text'

/** The errors of one form field. `constraints` has a message for each rule that the field breaks. */
export type FieldError = Pick<ValidationError, 'property' | 'constraints'>

// Allows forms without rules.
const options: ValidatorOptions = { forbidUnknownValues: false }

/**
 * Base class of forms. Keeps track of changed fields, and of errors once the member has tried to save. Rules are decorators of
 * class-validator and of `form-rule.ts`, which take an untranslated message:
 *
 *     class RideForm extends FormModel {
 *       @HasText(messages.nameNeeded)
 *       name = ''
 *
 *       constructor() {
 *         super()
 *         makeObservable(this, { name: observable })
 *       }
 *     }
 */
export abstract class FormModel {
  /** True once the member has tried to save the form. From then on, errors show while they type. */
  submitted = false
  errors: readonly FieldError[] = []
  /** Names of the form's changed fields, in the order in which they were changed. */
  dirtyKeys: readonly string[] = []
  initializedKeys: readonly string[] = []
  /** True if any field of the form breaks a rule, even if its error isn't shown yet. */
  formHasErrors = false
  readonly #originals = new Map<string, unknown>()

  constructor() {
    makeObservable(this, {
      submitted: observable,
      errors: observableRef,
      dirtyKeys: observableRef,
      initializedKeys: observableRef,
      formHasErrors: observable,
      isDirty: computed,
      formIsComplete: computed,
      hasErrors: computed,
    })
  }

  get isDirty(): boolean {
    return this.dirtyKeys.length > 0
  }

  /** True if the member has changed every field of the form. */
  get formIsComplete(): boolean {
    return this.initializedKeys.every((field) => this.dirtyKeys.includes(field))
  }

  get hasErrors(): boolean {
    return this.errors.length > 0
  }

  /** Sets a form field to its stored value. Further calls update the field, unless the member has changed it. */
  initializeValue<Field extends keyof this & string>(field: Field, value: this[Field]): this {
    runInAction(() => {
      const isUntouched = !this.#originals.has(field) || areSame(this[field], this.#originals.get(field))
      if (isUntouched && !areSame(this[field], value)) this[field] = value
      if (!this.initializedKeys.includes(field)) this.initializedKeys = [...this.initializedKeys, field]
      this.#originals.set(field, value)
      this.checkDirty(field)
    })
    return this
  }

  updateModel<Field extends keyof this & string>(field: Field, value: this[Field]): this {
    runInAction(() => {
      if (!areSame(this[field], value)) {
        this[field] = value
        this.checkDirty(field)
      }
      this.checkAndValidateForm()
    })
    return this
  }

  checkDirty(field: keyof this & string) {
    const others = this.dirtyKeys.filter((key) => key !== field)
    const isDirty = !areSame(this[field], this.#originals.get(field))
    if (isDirty !== this.dirtyKeys.includes(field)) runInAction(() => (this.dirtyKeys = isDirty ? [...others, field] : others))
  }

  /** Tells the form that these values have been stored. Fields that the member has changed again since then still count as changed. */
  markSaved(values: Partial<this>) {
    for (const [field, value] of Object.entries(values)) {
      this.#originals.set(field, value)
      this.checkDirty(field as keyof this & string)
    }
  }

  dirtyValues(): Partial<this> {
    return Object.fromEntries(this.dirtyKeys.map((field) => [field, this[field as keyof this]])) as Partial<this>
  }

  /** Resets all fields of the form to their stored values. */
  pristineForm() {
    runInAction(() => {
      this.dirtyKeys = []
      this.errors = []
      this.submitted = false
      for (const field of this.initializedKeys as (keyof this & string)[]) this.updateModel(field, this.#originals.get(field) as never)
    })
  }

  /** Checks all rules of the form, asynchronous ones included. Returns true if there are no errors. */
  async validateForm(): Promise<boolean> {
    runInAction(() => (this.submitted = true))
    this.setErrors(inOrder(await validate(this, options)))
    return !this.hasErrors
  }

  validateFormSync(): boolean {
    runInAction(() => (this.submitted = true))
    this.setErrors(inOrder(validateSync(this, options)))
    return !this.hasErrors
  }

  checkAndValidateForm() {
    const errors = inOrder(validateSync(this, options))
    runInAction(() => {
      if (this.submitted) this.errors = errors
      this.formHasErrors = errors.length > 0
    })
  }

  setErrors(errors: readonly FieldError[]) {
    runInAction(() => (this.errors = errors))
  }

  addError(error: FieldError) {
    this.setErrors([...this.errors, error])
  }

  getError(field: string): FieldError | undefined {
    return this.errors.find(({ property }) => property === field)
  }

  /** The rules that a form field breaks, each with its name and a message in the member's language. */
  getErrors(field: string): [rule: string, text: string][] {
    return Object.entries(this.getError(field)?.constraints ?? {}).map(([rule, message]) => [rule, translate(message)])
  }

  getFirstErrorMessage(field: string): string | null {
    return this.getErrors(field)[0]?.[1] ?? null
  }

  renderError(field: string): ReactNode {
    const lines = this.getErrors(field).map(([rule, text]) =>
      createElement('div', { key: rule }, createElement(InlineElementText, { id: text })),
    )
    return lines.length > 0 ? createElement('div', null, lines) : null
  }
}

function areSame(one: unknown, other: unknown): boolean {
  if (DateTime.isDateTime(one) && DateTime.isDateTime(other)) return one.toMillis() === other.toMillis()
  if (Duration.isDuration(one) && Duration.isDuration(other)) return one.toMillis() === other.toMillis()
  return Object.is(one, other)
}

/** The decorators of a field run from the last to the first, so its errors are reversed into the order of the code. */
const inOrder = (errors: ValidationError[]): FieldError[] =>
  errors.map(({ property, constraints = {} }) => ({ property, constraints: Object.fromEntries(Object.entries(constraints).reverse()) }))
