import { machine } from '../../platform/machine'
import type { Cipher } from '../../platform/node/cipher'
import { required } from '../config'

/** Compresses and encrypts stored workouts, as files or as buffers. */
export class WorkoutFileEncryption {
  static #instance: WorkoutFileEncryption | undefined

  /** An instance that the whole process shares, for code that isn't created by the service container. */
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

  /** Replaces a workout's plain file by its encrypted form. When that fails, the plain file stays. */
  async encryptFile(path: string): Promise<void> {
    await this.cipher.packFile(path, this.passPhrase())
  }

  async decryptFile(path: string): Promise<void> {
    await this.cipher.unpackFile(path, this.passPhrase())
  }
}
