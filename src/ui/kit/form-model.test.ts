import { Equals, Min, MinLength, ValidateIf } from 'class-validator'
import { DateTime, Duration } from 'luxon'
import { makeObservable, observable, observableRef } from 'mobx'
import { expect, test } from 'vitest'
import { Locale } from '../../enums/member'
import { defineMessages, i18n } from '../../members/locale/catalog'
import { FormModel } from './form-model'

const messages = defineMessages({ close: 'Close' })

class RideForm extends FormModel {
  @MinLength(3, { message: messages.close })
  @Equals('Ride', { message: 'Not a ride' })
  name = ''

  @ValidateIf((form: RideForm) => form.name === 'Test')
  @Min(100, { message: 'Too easy' })
  power = 0

  start: DateTime | null = null
  length = Duration.fromMillis(0)

  constructor() {
    super()
    makeObservable(this, { name: observable, power: observable, start: observableRef, length: observableRef })
  }
}

const at = (time: string) => DateTime.fromISO(time, { zone: 'utc' })
const opened = () => new RideForm().initializeValue('name', 'Ride').initializeValue('start', at('2026-03-01T10:00'))

test('A form knows what the member has changed', () => {
  const form = opened()
  expect([form.isDirty, form.formIsComplete, new RideForm().formIsComplete]).toEqual([false, false, true])
  form.updateModel('start', at('2026-03-01T10:00').setZone('Europe/Berlin')).updateModel('length', Duration.fromObject({ seconds: 0 }))
  expect(form.dirtyKeys).toEqual([])
  form.updateModel('start', null).updateModel('name', 'Test')
  expect({ dirtyValues: form.dirtyValues(), formIsComplete: form.formIsComplete }).toEqual({
    dirtyValues: { start: null, name: 'Test' },
    formIsComplete: true,
  })
  form.updateModel('start', at('2026-03-01T10:00'))
  expect(form.dirtyKeys).toEqual(['name'])
  form.updateModel('name', 'Race').markSaved({ name: 'Test' })
  expect(form.dirtyKeys).toEqual(['name'])
  form.pristineForm()
  expect({ formName: form.name, isDirty: form.isDirty }).toEqual({ formName: 'Test', isDirty: false })
})

test('New stored values reach the fields that the member has left alone', () => {
  const form = opened().updateModel('name', 'Test')
  form.initializeValue('name', 'Race').initializeValue('start', at('2026-03-02T10:00'))
  expect({ formName: form.name, day: form.start?.day, dirtyKeys: form.dirtyKeys }).toEqual({
    formName: 'Test',
    day: 2,
    dirtyKeys: ['name'],
  })
  form.initializeValue('name', 'Test')
  expect(form.dirtyKeys).toEqual([])
})

test("Errors show once the member has tried to save, the first rule first, in the member's language", async () => {
  const form = opened().updateModel('name', 'A')
  expect({ formHasErrors: form.formHasErrors, errors: form.errors }).toEqual({ formHasErrors: true, errors: [] })
  expect(await form.validateForm()).toBe(false)
  expect(form.getErrors('name')).toEqual([
    ['minLength', 'Close'],
    ['equals', 'Not a ride'],
  ])
  i18n.activate(Locale.German)
  expect(form.getFirstErrorMessage('name')).toBe('Schließen')
  i18n.activate(Locale.English)

  form.updateModel('name', 'Test')
  expect({ errors: form.getErrors('name'), firstErrorMessage: form.getFirstErrorMessage('power') }).toEqual({
    errors: [['equals', 'Not a ride']],
    firstErrorMessage: 'Too easy',
  })
  form.updateModel('name', 'Ride')
  expect({
    hasErrors: form.hasErrors,
    validateFormSync: form.validateFormSync(),
    firstErrorMessage: form.getFirstErrorMessage('name'),
  }).toEqual({ hasErrors: false, validateFormSync: true, firstErrorMessage: null })
  form.addError({ property: 'name', constraints: { server: 'This name is taken' } })
  expect(form.getFirstErrorMessage('name')).toBe('This name is taken')
})
