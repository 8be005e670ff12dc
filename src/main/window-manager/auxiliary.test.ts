import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { thisComputer } from '../../platform/node/computer'
import { AuxiliaryWindows } from './auxiliary'

const overlay = Object.assign(new EventEmitter(), {
  setOnTop() {},
  setBoxes() {},
  setBounds() {},
  load() {},
  setState: () => void overlay.emit('state'),
})
vi.mock(import('../../platform/main/window'), async (original) => ({ ...(await original()), createWindow: () => overlay as any }))

test('a strip gets the keyboard focus back from the window for texts, but takes it from no other program', () => {
  Object.assign(thisComputer, { clicksPass: true })
  const bounds = { x: 0, y: 0, width: 1600, height: 900 }
  const application = { screens: async () => [{ bounds, workArea: bounds, scaleFactor: 1, primary: true }] }
  const needs = [{ attach() {} }, { atStart() {}, on() {} }, application, {}, { restsOn: { subscribe() {} } }, {}, {}] as any[]
  const auxiliary = new AuxiliaryWindows(...(needs as ConstructorParameters<typeof AuxiliaryWindows>))
  const strip = { bounds, focus: vi.fn() }
  auxiliary.createFloatingTextOverlay(strip as any)
  overlay.emit('ready')
  expect(strip.focus).not.toHaveBeenCalled()
  overlay.emit('focus')
  expect(strip.focus).toHaveBeenCalledOnce()
})
