/** Changes a field at once, as a quick hand does: commands of the test's browser take as long as the machine is busy. */
export function enterValue(field: Element, value: string) {
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, value)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}
