import type { CredentialStorage } from '../api/credentials'
import { required } from '../core/config'
import { callMain, type Encryption } from '../core/window-calls'
import { type Machine, machine } from '../platform/machine'

type Failure = Extract<Encryption, { ok: false }>['failure'] | 'legacy-cipher-rejected'

export class CredentialStorageError extends Error {
  override name = 'CredentialStorageError'

  constructor(readonly failure: Failure) {
    super(`Credential storage failed: ${failure}`)
  }
}

/**
 * Keeps the sign-in. Member id and user name are in the store; the password is there only in the form that the system
 * protects. Until the member signs out, the main process also remembers it for the windows that open meanwhile, since a
 * system may be slow to protect a password, or unable to.
 */
export class StoredCredentials implements CredentialStorage {
  constructor(
    private readonly via: Pick<Machine, 'store' | 'invoke' | 'cipher'> = machine,
    private readonly passPhrase = () => required('passPhrase'),
  ) {}

  readMemberId(): number | null {
    return Number.parseInt(this.via.store.get('memberId') ?? '', 10) || null
  }

  readUsername(): string | null {
    return this.via.store.get('username') ?? null
  }

  /** Fails with a `CredentialStorageError` when one is stored that can't be read. */
  async readCurrentMemberPassword(): Promise<string | null> {
    const memberId = this.readMemberId()
    if (memberId === null) return null
    return (await callMain(this.via, 'get-password', memberId)) ?? this.#readStoredPassword(memberId)
  }

  async buildAuthToken(): Promise<string | null> {
    const username = this.readUsername()
    const password = username === null ? null : await this.readCurrentMemberPassword()
    return username === null || password === null ? null : authToken(username, password)
  }

  /** For the windows that open from now on. The next start also needs `storePassword`. */
  async keepSignIn(memberId: number, username: string, password: string): Promise<void> {
    const { store } = this.via
    if (this.readMemberId() !== memberId) this.clear()
    store.set('username', username)
    store.set('memberId', `${memberId}`)
    await callMain(this.via, 'keep-password', memberId, password)
  }

  /** Of the member whose sign-in is kept. Fails with a `CredentialStorageError` when the system doesn't protect texts. */
  async storePassword(password: string): Promise<void> {
    const memberId = this.readMemberId()
    if (memberId !== null) await this.#protect(memberId, password)
  }

  clear() {
    const { store } = this.via
    const memberId = this.readMemberId()
    if (memberId !== null) for (const place of Object.values(placesOf(memberId))) store.set(place)
    store.set('username')
    store.set('memberId')
  }

  async #readStoredPassword(memberId: number): Promise<string | null> {
    const { store } = this.via
    const places = placesOf(memberId)
    const safe = store.get(places.safe)
    if (safe) return textIn(await callMain(this.via, 'decrypt-string', safe))
    const encrypted = store.get(places.encrypted)
    const password = store.get(places.plain) ?? (encrypted ? await this.#decipher(encrypted) : null)
    if (password !== null) await this.#protect(memberId, password)
    return password
  }

  async #protect(memberId: number, password: string) {
    const { store } = this.via
    const safe = textIn(await callMain(this.via, 'encrypt-string', password))
    // The system may have asked the member first, who has signed out meanwhile.
    if (this.readMemberId() !== memberId) return
    const places = placesOf(memberId)
    store.set(places.safe, safe)
    store.set(places.plain)
    store.set(places.encrypted)
  }

  async #decipher(encrypted: string): Promise<string> {
    const passPhrase = this.passPhrase()
    try {
      const bytes = Uint8Array.from(atob(encrypted), (character) => character.charCodeAt(0))
      return new TextDecoder().decode(await this.via.cipher.decrypt(bytes, passPhrase))
    } catch {
      throw new CredentialStorageError('legacy-cipher-rejected')
    }
  }
}

/** User name and password as requests carry them: a byte for each character, and of larger ones only the lowest. */
export const authToken = (username: string, password: string) =>
  btoa(`${username}:${password}`.replace(/[^\0-\xff]/g, (character) => String.fromCharCode(character.charCodeAt(0) & 0xff)))

/** Old releases stored passwords as they are, then with a cipher of their own. These are read once more and then replaced. */
function placesOf(memberId: number) {
  const plain = `GlimmerFenn_App:${memberId}`
  return { plain, encrypted: `${plain}:enc`, safe: `${plain}:safe` }
}

function textIn(answer: Encryption): string {
  if (!answer.ok) throw new CredentialStorageError(answer.failure)
  return answer.value
}
