import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { open } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { createGunzip, createGzip, gunzip, gzip } from 'node:zlib'
import { replaceFile } from './files'

/**
 * Compresses and encrypts data with a pass phrase. The result is 16 random bytes, then AES-256-CBC. Members have files of many years in
 * this format, so it must never change, nor may the way in which the key is made from the phrase.
 */
export interface Cipher {
  decrypt(bytes: Uint8Array, passPhrase: string): Promise<Uint8Array>
  /** Compresses the bytes, then encrypts them. */
  pack(bytes: Uint8Array, passPhrase: string): Promise<Uint8Array>
  /** Decrypts and decompresses bytes that `pack` has returned. Fails if the pass phrase is wrong or the bytes are damaged. */
  unpack(bytes: Uint8Array, passPhrase: string): Promise<Uint8Array>
  /** Replaces a file by its encrypted content. If this or `unpackFile` fails, the file stays as it was. */
  packFile(path: string, passPhrase: string): Promise<void>
  unpackFile(path: string, passPhrase: string): Promise<void>
}

const algorithm = 'aes-256-cbc'
const vectorLength = 16

/** Implements `machine.cipher` in a Node process. */
export const cipher: Cipher = {
  decrypt: async (bytes, passPhrase) => decrypt(bytes, passPhrase),

  async pack(bytes, passPhrase) {
    const { vector, encryption } = encrypt(passPhrase)
    return Buffer.concat([vector, encryption.update(await promisify(gzip)(bytes)), encryption.final()])
  },

  unpack: async (bytes, passPhrase) => promisify(gunzip)(decrypt(bytes, passPhrase)),

  async packFile(path, passPhrase) {
    const { vector, encryption } = encrypt(passPhrase)
    await replaceFile(path, `${path}.temp`, (beside) => {
      const file = createWriteStream(beside, { flush: true })
      file.write(vector)
      return pipeline(createReadStream(path), createGzip(), encryption, file)
    })
  },

  async unpackFile(path, passPhrase) {
    const decryption = createDecipheriv(algorithm, keyOf(passPhrase), await readVector(path))
    await replaceFile(path, `${path}.temp`, (beside) =>
      pipeline(createReadStream(path, { start: vectorLength }), decryption, createGunzip(), createWriteStream(beside, { flush: true })),
    )
  },
}

const keyOf = (passPhrase: string) => createHash('md5').update(passPhrase).digest('hex').toUpperCase()

function encrypt(passPhrase: string) {
  const vector = randomBytes(vectorLength)
  return { vector, encryption: createCipheriv(algorithm, keyOf(passPhrase), vector) }
}

function decrypt(bytes: Uint8Array, passPhrase: string) {
  const decryption = createDecipheriv(algorithm, keyOf(passPhrase), bytes.subarray(0, vectorLength))
  return Buffer.concat([decryption.update(bytes.subarray(vectorLength)), decryption.final()])
}

async function readVector(path: string) {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(vectorLength), 0, vectorLength)
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}
