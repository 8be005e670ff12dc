import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { createReadStream, createWriteStream, existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { ZipFile } from 'yazl'

/** Lists of updates that an installed application can follow. Which one it follows depends on the age of its operating system. */
const channels = ['latest', 'next']

/**
 * Packs the application into an archive, signs it with the private key, and lists it as the newest version for installed applications.
 * @param {string} program @param {string} updates The folder with all updates and their list.
 * @param {{ name: string, version: string, system: NodeJS.Platform, key: import('node:crypto').KeyObject,
 *   compressionLevel?: number }} options
 */
export async function writeUpdate(program, updates, { name, version, system, key, compressionLevel }) {
  mkdirSync(updates, { recursive: true })
  const kind = `${system}-${process.arch}`
  const file = `${name}-${version}-${kind}.zip`
  const archive = join(updates, file)
  const zip = new ZipFile()
  for (const path of files(program))
    zip.addFile(path, relative(program, path).replaceAll(sep, '/'), { mode: statSync(path).mode, compressionLevel })
  zip.end()
  await pipeline(zip.outputStream, createWriteStream(archive))

  const hash = createHash('sha512')
  await pipeline(createReadStream(archive), hash)
  const described = { version, file, size: statSync(archive).size, sha512: hash.digest('hex') }
  for (const channel of channels) {
    const feed = `${channel}-${kind}`
    const update = JSON.stringify({ feed, ...described })
    const signature = sign(null, Buffer.from(update), key).toString('base64')
    writeFileSync(join(updates, `${feed}.json`), JSON.stringify({ update, signature }))
  }
  return archive
}

/** @param {string} folder */
const files = (folder) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))

/**
 * Reads or creates the private key that signs packages made on this computer. It's kept, as an installed application accepts only updates
 * with the same key.
 * @param {string} file
 */
export function localKey(file) {
  if (!existsSync(file)) {
    const { privateKey } = generateKeyPairSync('ed25519')
    writeFileSync(file, privateKey.export({ format: 'der', type: 'pkcs8' }).toString('base64'), { mode: 0o600 })
  }
  return readFileSync(file, 'utf8')
}
