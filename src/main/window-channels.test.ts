import { expect, test, vi } from 'vitest'
import { documentLease } from '../core/transactions'
import { callMain, type WindowCalls } from '../core/window-calls'
import { FakeWindow } from '../platform/fake-document'
import { Ipc } from '../platform/main/ipc'
import type { WindowState } from '../platform/main/window'
import { TransactionDocumentRegistry } from './lease/transaction-document-registry'
import { TransactionLockQueue } from './lease/transaction-lock-queue'
import { type Shell, WindowHandlers } from './window-channels'

function start(protection: Partial<Shell['protection']> = {}) {
  const ipc = new Ipc()
  const done: string[] = []
  const note = (what: string) => async () => void done.push(what)
  const fakes = ['login', 'main'].map((role) => new FakeWindow(ipc, role))
  const shown = fakes.map(({ id, role }) => ({
    id,
    role,
    state: 'normal' as WindowState,
    setState(state: WindowState) {
      this.state = state
    },
    close: async () => done.push(`close ${role}`) > 0,
    openDevTools: async () => void done.push(`tools of ${role}`),
  }))
  const shell = {
    app: {
      screens: async () => [2, 1].map((scaleFactor) => ({ scaleFactor, primary: scaleFactor === 2 })) as never,
      locale: () => 'de-AT',
      relaunch: note('relaunch'),
      exit: (code: number) => void done.push(`exit ${code}`),
      clearSession: note('clear session'),
      openExternal: async (url: string) => void done.push(`open ${url}`),
    },
    windows: () => shown,
    focusedWindow: () => shown[0],
    protection: { available: async () => true, ...protection } as Shell['protection'],
  } satisfies Shell
  const stopDeviceLayer = vi.fn(() => Promise.reject(new Error('no device layer')))
  new WindowHandlers(ipc, shell, new TransactionDocumentRegistry(new TransactionLockQueue()), stopDeviceLayer).init()
  const { document } = fakes[1]!
  const call = <Name extends keyof WindowCalls>(name: Name, ...args: Parameters<WindowCalls[Name]>) =>
    callMain(document.machine, name, ...args)
  return { ipc, document, main: shown[1]!, done, call, stopDeviceLayer }
}

test('A document can ask for the scale of the screen, for all windows and for the language', async () => {
  const { ipc, document, main, call } = start()
  expect(await call('screen-scale-factor')).toBe(2)
  expect((await call('get-all-windows'))[1]).toEqual({ id: main.id, name: 'main' })
  expect(await ipc.startAnswers(document)).toEqual({ 'get-locale': 'de-AT' })
  expect(await call('get-bus-channels')).toBeUndefined()
})

test('A document controls its own window', async () => {
  const { main, done, call } = start()
  const states = []
  for (const name of ['maximize-restore-window', 'maximize-restore-window', 'minimize-window'] as const) {
    await call(name)
    states.push(main.state)
  }
  await call('close-window')
  await call('open-dev-tools')
  await call('open-dev-tools', { windowId: main.id })
  await call('open-dev-tools', { windowId: -1 })
  await call('open-dev-tools', {})
  expect(states).toEqual(['maximized', 'normal', 'minimized'])
  expect(done).toEqual(['close main', 'tools of main', 'tools of main', 'tools of login'])
})

test('A document can open web and mail addresses outside of the application, but no others', async () => {
  const { done, call } = start()
  await call('open-external-url', 'https://glimmerfenn.example/a b')
  await expect(call('open-external-url', 'file:///etc/passwd')).rejects.toThrow('may not be opened')
  expect(done).toEqual(['open https://glimmerfenn.example/a%20b'])
})

test('The application restarts only once, however often it is asked, and even if its devices do not stop', async () => {
  const { done, call, stopDeviceLayer } = start()
  await Promise.all([call('relaunch-app'), call('relaunch-app')])
  expect({ stopDeviceLayerCallsCount: stopDeviceLayer.mock.calls.length, done }).toEqual({
    stopDeviceLayerCallsCount: 1,
    done: ['relaunch', 'exit 0'],
  })
})

test('Encryption tells why it has failed', async () => {
  const working = { encrypt: async (text: string) => Buffer.from(text), decrypt: () => Promise.reject(new Error('wrong key')) }
  const { call } = start(working)
  expect(await call('encrypt-string', 'secret')).toEqual({ ok: true, value: Buffer.from('secret').toString('base64') })
  expect(await call('decrypt-string', 'c2VjcmV0')).toEqual({ ok: false, failure: 'cipher-rejected' })
  const without = start({ ...working, available: async () => false })
  expect(await without.call('encrypt-string', 'secret')).toEqual({ ok: false, failure: 'encryption-unavailable' })
})

test('A document can acquire and release the write lease', async () => {
  const lease = documentLease(start().document.machine)
  const held = await lease.acquire()
  expect([await lease.release(held), await lease.release(held)]).toEqual([true, false])
})
