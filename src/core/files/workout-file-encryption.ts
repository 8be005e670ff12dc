import { machine } from '../../platform/machine'
import type { Cipher } from '../../platform/node/cipher'
import { required } from '../config'

/** Stored workouts are compressed and encrypted, files and bytes alike. */
export class WorkoutFileEncryption {
  static #instance: WorkoutFileEncryption | undefined

  /** For code that no container makes. */
  static get instance() {
    return (WorkoutFileEncryption.#instance ??= new WorkoutFileEncryption())
  }

  constructor(
    private readonly cipher: Cipher = machine.cipher,
    private readonly passPhrase = () => required('passPhrase'),
  ) {}

  async encryptBuffer(bytes: Uint8Array): Promise<Uint8Array> {
    return this.cipher.pack(bytes, this.passPhrase())
  }

  async decryptBuffer(bytes: Uint8Array): Promise<Uint8Array> {
    return this.cipher.unpack(bytes, this.passPhrase())
  }

  /** Replaces the plain file. It stays as it is when that fails. */
  async encryptFile(path: string): Promise<void> {
    await this.cipher.packFile(path, this.passPhrase())
  }

  async decryptFile(path: string): Promise<void> {
    await this.cipher.unpackFile(path, this.passPhrase())
  }
}
