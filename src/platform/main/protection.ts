import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { setTimeout } from 'node:timers/promises'
import { AsyncEntry } from '@napi-rs/keyring'

/** Encrypts short texts so that only this user of this computer can read them. */
export interface Protection {
  /** Whether the system has a store for secrets and lets the application use it. */
  available(): Promise<boolean>
  encrypt(text: string): Promise<Buffer>
  /** Fails for bytes that `encrypt` hasn't returned. */
  decrypt(bytes: Uint8Array): Promise<string>
}

/** The entry of one secret in the system's store. */
type SecretPlace = Pick<AsyncEntry, 'getSecret' | 'setSecret'>

/**
 * The application's entry in the system's store of secrets. Linux would choose the kernel's keyring by default. That one is emptied at
 * every restart, and texts encrypted before could never be read again.
 */
const ourPlace = (): SecretPlace => new AsyncEntry('GlimmerFenn', 'text-protection', { linux: { store: 'secret-service' } })

const CIPHER = 'aes-256-gcm'
const KEY = 32
const NONCE = 12
const TAG = 16

/** Milliseconds to wait for the key, as the system may ask the user to unlock its store of secrets. */
const patience = 60_000

/**
 * Encrypts texts with a key from the system's store of secrets. The texts aren't kept there themselves, because the store is slow and on
 * Windows a secret has at most 2,560 bytes.
 */
export class KeyringProtection implements Protection {
  #key?: Promise<Buffer>
  /** Completes when `available()` has waited long enough for the key. */
  #late?: Promise<unknown>

  constructor(
    private readonly place = ourPlace,
    private readonly wait = () => setTimeout(patience, undefined, { ref: false }),
  ) {}

  available() {
    const isThere = this.#getKey().then(
      () => true,
      () => false,
    )
    return Promise.race([isThere, this.#late!.then(() => false)])
  }

  async encrypt(text: string) {
    const nonce = randomBytes(NONCE)
    const cipher = createCipheriv(CIPHER, await this.#getKey(), nonce)
    const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return Buffer.concat([nonce, cipher.getAuthTag(), encrypted])
  }

  async decrypt(bytes: Uint8Array) {
    const decipher = createDecipheriv(CIPHER, await this.#getKey(), bytes.subarray(0, NONCE), { authTagLength: TAG })
    decipher.setAuthTag(bytes.subarray(NONCE, NONCE + TAG))
    return Buffer.concat([decipher.update(bytes.subarray(NONCE + TAG)), decipher.final()]).toString('utf8')
  }

  /** Reads the key once. After a failure the next call tries again, because a locked store may have been unlocked. */
  #getKey() {
    if (!this.#key) {
      this.#late = this.wait()
      this.#key = this.#readKey().catch((error) => {
        this.#key = undefined
        throw error
      })
    }
    return this.#key
  }

  async #readKey() {
    const place = this.place()
    const stored = await place.getSecret()
    if (stored?.length === KEY) return Buffer.from(stored)
    const key = randomBytes(KEY)
    await place.setSecret(key)
    return key
  }
}

export const protection: Protection = new KeyringProtection()
