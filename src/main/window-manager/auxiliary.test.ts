import { EventEmitter } from 'node:events'
import { beforeEach, expect, test, vi } from 'vitest'
import { thisComputer } from '../../platform/node/computer'
import { AuxiliaryWindows, InstallFinishingType } from './auxiliary'

let opened: ReturnType<typeof fakeWindow>
beforeEach(() => void (opened = fakeWindow()))
vi.mock(import('../../platform/main/window'), async (original) => ({ ...(await original()), createWindow: () => opened as any }))

function fakeWindow() {
  const window = new EventEmitter()
  return Object.assign(window, { setOnTop() {}, setBoxes() {}, setBounds() {}, load: vi.fn(), setState: () => void window.emit('state') })
}

const bounds = { x: 0, y: 0, width: 1600, height: 900 }

function newAuxiliary() {
  const application = { screens: async () => [{ bounds, workArea: bounds, scaleFactor: 1, primary: true }] }
  const needs = [{ attach() {} }, { atStart() {}, on() {} }, application, {}, { restsOn: { subscribe() {} } }, {}, {}] as any[]
  return new AuxiliaryWindows(...(needs as ConstructorParameters<typeof AuxiliaryWindows>))
}

test('a strip gets the keyboard focus back from the window for texts, but takes it from no other program', () => {
  Object.assign(thisComputer, { clicksPass: true })
  const strip = { bounds, focus: vi.fn() }
  newAuxiliary().createFloatingTextOverlay(strip as any)
  opened.emit('ready')
  expect(strip.focus).not.toHaveBeenCalled()
  opened.emit('focus')
  expect(strip.focus).toHaveBeenCalledOnce()
})

test('the window that asks the user to wait loads its page again after a crash, as the sign-in is opened by that page', () => {
  newAuxiliary().createFinalizeInstallWindow(InstallFinishingType.Update)
  opened.emit('gone')
  expect(opened.load).toHaveBeenCalledTimes(2)
})
