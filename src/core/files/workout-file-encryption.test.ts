/*
 * Checks the stored format of encrypted workouts and what happens to files when encrypting or
 * decrypting fails. The tests use the real cipher and share one temporary folder, which is deleted
 * at the end. They must run in order, because the file list in the third test includes the file
 * left by the second.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { cipher } from '../../platform/node/cipher'
import { required } from '../config'
import { WorkoutFileEncryption } from './workout-file-encryption'

const folder = mkdtempSync(join(tmpdir(), 'gf-workouts-'))
afterAll(() => rmSync(folder, { recursive: true }))

const phrase = 'correcthorsebatterystaplecorrecthorsebat'
const encryption = new WorkoutFileEncryption(cipher, () => phrase)
const workout = Buffer.from(`[COURSE DATA]\r\n${'0.00\t50\r\n'.repeat(2_000)}`)

test('Workouts that earlier releases stored can still be decrypted', async () => {
  // This text was encrypted with OpenSSL: printf 'MINUTES\t50' | gzip -n | openssl enc -aes-256-cbc -K <hex of the key> -iv 000102…0f
  const stored = Buffer.from('AAECAwQFBgcICQoLDA0ODw0m584Abekj8u+4DvBJnOg2SNDJoOoRik2D8/pvUIkU', 'base64')
  expect(Buffer.from(await encryption.decryptBuffer(stored)).toString()).toBe('MINUTES\t50')
})

test('Files and buffers are encrypted in the same format', async () => {
  const path = join(folder, '7.txt')
  writeFileSync(path, workout)
  await encryption.encryptFile(path)
  expect(Buffer.from(await encryption.decryptBuffer(readFileSync(path)))).toEqual(workout)

  writeFileSync(path, await encryption.encryptBuffer(workout))
  await encryption.decryptFile(path)
  expect(readFileSync(path)).toEqual(workout)
  // Nothing but the workout may remain, so a temporary file left by either conversion would fail
  // here.
  expect(readdirSync(folder)).toEqual(['7.txt'])
  // Even empty input has a gzip frame of 20 bytes, which padding extends to 32; with the 16-byte
  // initialization vector in front, that makes 48.
  expect(await encryption.encryptBuffer(new Uint8Array())).toHaveLength(48)
  expect(await encryption.encryptBuffer(workout)).not.toEqual(await encryption.encryptBuffer(workout))
})

test('A wrong pass phrase or a damaged file causes an error and leaves the file unchanged', async () => {
  const path = join(folder, '8.txt')
  const stored = Buffer.from(await encryption.encryptBuffer(workout))
  const other = new WorkoutFileEncryption(cipher, () => 'another')
  await expect(other.decryptBuffer(stored)).rejects.toThrow()
  // The three cuts leave less than an initialization vector, the vector without any data, and data
  // that lacks its last cipher block. The last one still has a valid block length, so checking the
  // length alone wouldn't find it.
  for (const damaged of [stored.subarray(0, 7), stored.subarray(0, 16), stored.subarray(0, stored.length - 16)]) {
    writeFileSync(path, damaged)
    await expect(encryption.decryptFile(path)).rejects.toThrow()
    await expect(encryption.decryptBuffer(damaged)).rejects.toThrow()
    expect(readFileSync(path)).toEqual(damaged)
  }
  await expect(encryption.encryptFile(join(folder, 'none'))).rejects.toThrow('ENOENT')
  expect(readdirSync(folder)).toEqual(['7.txt', '8.txt'])
})

test('The error of a build without a pass phrase names the missing setting', async () => {
  // The pass phrase is only asked for on use, so the constructor succeeds and the error arrives as
  // a rejected promise.
  const without = new WorkoutFileEncryption(cipher, () => required('passPhrase', {}))
  await expect(without.encryptBuffer(workout)).rejects.toThrow('VITE_PASS_PHRASE')
})
