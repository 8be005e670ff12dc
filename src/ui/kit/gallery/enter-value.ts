/** Changes the value of a form field at once. The test browser's own commands for this take longer while the machine is busy. */
export function enterValue(field: Element, value: string) {
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, value)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}
