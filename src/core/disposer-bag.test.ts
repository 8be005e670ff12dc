/*
 * Checks callbacks that fail or interfere with the list they are called from: disposers that
 * throw, and listeners that subscribe or unsubscribe during `emit`.
 */
import { expect, test, vi } from 'vitest'
import { DisposerBag } from './disposer-bag'
import { SimpleEmitter } from './simple-emitter'

test('A bag runs each disposer once and in order, even if another one throws', () => {
  const bag = new DisposerBag()
  const ran: string[] = []
  const fail = () => {
    throw new Error('stuck')
  }
  bag.add(() => ran.push('first'), fail)
  bag.add(() => ran.push('second'), fail)
  expect(() => bag.dispose()).toThrow('2 disposer(s) threw during DisposerBag.dispose(): stuck; stuck')
  // The first call emptied the list before running it, so this one has nothing to run and doesn't
  // throw again.
  bag.dispose()
  bag.add(() => ran.push('late'))
  expect(() => bag.add(fail)).toThrow('1 disposer(s) threw during DisposerBag.add() after dispose(): stuck')
  expect(ran).toEqual(['first', 'second', 'late'])
})

test('Listeners can be added and removed while a value is emitted', () => {
  const emitter = new SimpleEmitter<number>()
  const heard: string[] = []
  // `remove` is assigned further down, so it may only be looked up once a value is emitted.
  const removeLast = () => remove()
  emitter.subscribeOnce((value) => heard.push(`once ${value}`))
  emitter.subscribe((value) => {
    heard.push(`always ${value}`)
    removeLast()
    if (value === 1) emitter.subscribe((late) => heard.push(`late ${late}`))
  })
  const last = vi.fn()
  const remove = emitter.subscribe(last)
  emitter.emit(1)
  emitter.emit(2)
  remove()
  // `last` is removed before its turn and misses even the 1, while the late listener hears nothing
  // until the 2.
  expect({ heard, lastCalls: last.mock.calls, listenerCount: emitter.listenerCount }).toEqual({
    heard: ['once 1', 'always 1', 'always 2', 'late 2'],
    lastCalls: [],
    listenerCount: 2,
  })
})
