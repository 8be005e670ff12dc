import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { setTimeout } from 'node:timers/promises'
import { AsyncEntry } from '@napi-rs/keyring'

/** Encrypts short texts so that only this user of this computer can read them. */
export interface Protection {
  /** False where the system keeps no secrets for its users, or doesn't let us have ours. */
  available(): Promise<boolean>
  encrypt(text: string): Promise<Buffer>
  /** Fails for everything that `encrypt` didn't give. */
  decrypt(bytes: Uint8Array): Promise<string>
}

/** One place in the system's store of secrets. */
type SecretPlace = Pick<AsyncEntry, 'getSecret' | 'setSecret'>

/**
 * Without a choice Linux falls back to the kernel's keyring, which forgets at every restart: texts would be accepted
 * and never be readable again.
 */
const ourPlace = (): SecretPlace => new AsyncEntry('GlimmerFenn', 'text-protection', { linux: { store: 'secret-service' } })

const CIPHER = 'aes-256-gcm'
const KEY = 32
const NONCE = 12
const TAG = 16

/** A system whose store is locked asks the user. In milliseconds. */
const patience = 60_000

/** The system's store holds a key, and nothing else: it's slow, and on Windows a secret has at most 2,560 bytes. */
export class KeyringProtection implements Protection {
  #key?: Promise<Buffer>
  /** Completes when we have waited long enough for the key. */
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

  /** A store that was locked may be open the next time. */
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
