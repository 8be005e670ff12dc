import { expect, test } from 'vitest'
import { ObservableValue } from './observable-value'

test("A listener gets the present value and each later one, and a listener that throws at once isn't kept", () => {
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
