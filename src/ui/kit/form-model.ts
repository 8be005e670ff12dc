import { type ValidationError, type ValidatorOptions, validate, validateSync } from 'class-validator'
import { DateTime, Duration } from 'luxon'
import { computed, makeObservable, observable, observableRef, runInAction } from 'mobx'
import { createElement, type ReactNode } from 'react'
import { translate } from '../../members/locale/catalog'
import { InlineElementText } from './inline-element-text'

/** What is wrong with a field: messages by the name of the rule that it breaks. */
export type FieldError = Pick<ValidationError, 'property' | 'constraints'>

// Not every form has rules.
const options: ValidatorOptions = { forbidUnknownValues: false }

/**
 * The base of forms. It tells what the member has changed, and what is wrong once they have tried to save. Rules are the
 * decorators of class-validator and of `form-rule.ts`, with ids of messages as their texts:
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
  /** The member has tried to save. From then on, errors show while they type. */
  submitted = false
  errors: readonly FieldError[] = []
  /** Fields with changes, in the order in which they came about. */
  dirtyKeys: readonly string[] = []
  initializedKeys: readonly string[] = []
  /** Is anything wrong, shown or not? */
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

  /** Has the member changed every field? */
  get formIsComplete(): boolean {
    return this.initializedKeys.every((field) => this.dirtyKeys.includes(field))
  }

  get hasErrors(): boolean {
    return this.errors.length > 0
  }

  /** Gives a field what is stored. Called again, it refreshes the field unless the member has changed it. */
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

  /** The fields as they were when they were saved. The member may have changed them again since. */
  markSaved(values: Partial<this>) {
    for (const [field, value] of Object.entries(values)) {
      this.#originals.set(field, value)
      this.checkDirty(field as keyof this & string)
    }
  }

  dirtyValues(): Partial<this> {
    return Object.fromEntries(this.dirtyKeys.map((field) => [field, this[field as keyof this]])) as Partial<this>
  }

  /** Takes back what the member has changed. */
  pristineForm() {
    runInAction(() => {
      this.dirtyKeys = []
      this.errors = []
      this.submitted = false
      for (const field of this.initializedKeys as (keyof this & string)[]) this.updateModel(field, this.#originals.get(field) as never)
    })
  }

  /** With the rules that take their time, too. Answers whether all is well. */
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

  /** The broken rules by name, each with its text in the member's language. */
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

/** Decorators run from the last to the first. The first rule that is written down is the first to be told. */
const inOrder = (errors: ValidationError[]): FieldError[] =>
  errors.map(({ property, constraints = {} }) => ({ property, constraints: Object.fromEntries(Object.entries(constraints).reverse()) }))
