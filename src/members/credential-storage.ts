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
 * Stores the member's id, user name and password on this computer. Id and user name are stored as plain text, the password only in the form
 * that the operating system encrypts. Until the member signs out, the main process also keeps the password in memory for new windows,
 * because some systems encrypt slowly or not at all.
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

  /**
   * Returns the stored password of the signed-in member, or null when there is none. Throws a `CredentialStorageError` when it can't be
   * read.
   */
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

  /**
   * Keeps id, user name and password of a member who has signed in, for windows that open later. To keep the password for the next start as
   * well, call `storePassword`.
   */
  async keepSignIn(memberId: number, username: string, password: string): Promise<void> {
    const { store } = this.via
    if (this.readMemberId() !== memberId) this.clear()
    store.set('username', username)
    store.set('memberId', `${memberId}`)
    await callMain(this.via, 'keep-password', memberId, password)
  }

  /** Stores the signed-in member's password for the next start. Throws a `CredentialStorageError` when the system can't encrypt it. */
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
    // The operating system may have asked the member for permission to encrypt, and the member may have signed out meanwhile.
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

/**
 * Encodes user name and password for the `Authorization` header of HTTP requests: one byte for each character. Of characters above U+00FF
 * only the lowest byte is sent.
 */
export const authToken = (username: string, password: string) =>
  btoa(`${username}:${password}`.replace(/[^\0-\xff]/g, (character) => String.fromCharCode(character.charCodeAt(0) & 0xff)))

/**
 * Returns the keys under which a member's password may be stored. The oldest releases stored it as plain text, later ones with their own
 * cipher. Both are read once and then replaced by the system's encryption.
 */
function placesOf(memberId: number) {
  const plain = `GlimmerFenn_App:${memberId}`
  return { plain, encrypted: `${plain}:enc`, safe: `${plain}:safe` }
}

function textIn(answer: Encryption): string {
  if (!answer.ok) throw new CredentialStorageError(answer.failure)
  return answer.value
}
