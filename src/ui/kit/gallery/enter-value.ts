/** Changes a field's value at once. Commands of the test's browser take longer while the machine is busy. */
export function enterValue(field: Element, value: string) {
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, value)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}
