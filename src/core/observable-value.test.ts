import { expect, test } from 'vitest'
import { ObservableValue } from './observable-value'

test('a listener hears the present value and each one that is set, and none that fails at once stays', () => {
  const value = new ObservableValue(1)
  const heard: string[] = []
  const stop = value.subscribe((now) => heard.push(`a${now}`))
  value.subscribe((now) => heard.push(`b${now}`), { emitCurrent: false })
  const fail = () => {
    throw new Error('Broken')
  }
  expect(() => value.subscribe(fail)).toThrow('Broken')
  value.emit(1)
  stop()
  value.emit(2)
  expect(heard).toEqual(['a1', 'a1', 'b1', 'b2'])
  expect({ value: value.value, listenerCount: value.listenerCount }).toEqual({ value: 2, listenerCount: 1 })
})
