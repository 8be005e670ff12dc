import { WindowHandlers } from '../main/window-channels'
import { FakeWindow } from '../platform/fake-document'
import { Ipc } from '../platform/main/ipc'
import { KeyringProtection } from '../platform/main/protection'
import { cipher } from '../platform/node/cipher'
import { StoredCredentials } from './credential-storage'

/** A simulated computer for tests. It keeps the stored user name and password between two starts of the application. */
export class TestComputer {
  readonly store = new Map<string, string>()
  /** True while the simulated system's password store is unlocked. */
  isUnlocked = true
  #secret: number[] | null = null

  /**
   * Starts the application on the simulated computer. Returns `credentials`, with which a window reads and stores the user name and
   * password, and `main`, the main process's side, which answers the window.
   */
  start() {
    const place = () => ({
      getSecret: async () => this.#open().#secret,
      setSecret: async (secret: Uint8Array) => void (this.#open().#secret = [...secret]),
    })
    const ipc = new Ipc()
    const main = new WindowHandlers(ipc, { protection: new KeyringProtection(place) } as never, {} as never, async () => {})
    main.init()
    const set = (key: string, value?: string) => void (value === undefined ? this.store.delete(key) : this.store.set(key, value))
    const { invoke } = new FakeWindow(ipc, 'login').document.machine
    const credentials = new StoredCredentials(
      { store: { get: (key) => this.store.get(key), set }, invoke, cipher },
      () => 'ten bikes and a pump',
    )
    return { main, credentials }
  }

  #open() {
    if (!this.isUnlocked) throw new Error('The store of secrets is locked')
    return this
  }
}
