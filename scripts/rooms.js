// Checks the imports between the folders of `src/`, which have a fixed order. Fails when a folder imports a value from a later one. Types
// may be imported from anywhere.
import { readdirSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path/posix'

/** Folders of `src/` in their order: each may import from earlier ones. Folders in the same line may import from each other. */
const floors = [
  ['platform'],
  ['core'],
  ['enums'],
  ['db', 'api'],
  ['members'],
  ['domain'],
  ['planning'],
  ['sync', 'devices'],
  ['player'],
  ['postride', 'groupride'],
  ['ui'],
  ['main', 'windows'],
]

/** Subfolders of `devices` that have an order too: each may import from earlier ones. */
const innerFloors = [['devices/protocols', 'devices/transports', 'devices/model']]

/**
 * Imports that are allowed against the order of the folders. Database migrations and the built database read the texts of workouts, which
 * belong to `domain`.
 */
const exceptions = [
  ['db/migrations', 'domain'],
  ['db/seed', 'domain'],
]

const isTest = (/** @type {string} */ file) => /\.(test|scenes)\.tsx?$|^test-/.test(basename(file))
const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).map((file) => file.replaceAll('\\', '/'))
const upward = files.filter((file) => /\.tsx?$/.test(file) && !isTest(file)).flatMap(importsGoingUp)

if (upward.length > 0) {
  console.error(`These imports go up the order of rooms. Move what is imported, or pass it in:\n${upward.join('\n')}`)
  process.exit(1)
}

/** Lists the imports of this file that break the order of the folders. @param {string} file A path below `src/`. */
function importsGoingUp(file) {
  return importedFiles(file)
    .filter((target) => goesUp(file, target))
    .map((target) => `src/${file} -> src/${target}`)
}

/** Lists the files below `src/` from which a file imports values. @param {string} file */
function importedFiles(file) {
  const text = readFileSync(join('src', file), 'utf8')
  const statements = text.matchAll(/^(?:import|export) (?!type )([^;'"]*?)from '(\.[^']+)'/gm)
  return [...statements].filter(([, names]) => !importsOnlyTypes(names ?? '')).map(([, , target]) => join(dirname(file), target ?? ''))
}

/**
 * True for the names of an import that has only types, such as `{ type A, type B }`.
 * @param {string} names
 */
function importsOnlyTypes(names) {
  const list = /^\{(.*)\}\s*$/s.exec(names)?.[1]
  if (list === undefined) return false
  const items = list.split(',').map((item) => item.trim())
  return items.every((item) => item === '' || item.startsWith('type '))
}

/** @param {string} file @param {string} target */
function goesUp(file, target) {
  const isIn = (/** @type {string} */ path, /** @type {string} */ folder) => path.startsWith(`${folder}/`)
  if (exceptions.some(([from = '', to = '']) => isIn(file, from) && isIn(target, to))) return false
  const floorOf = (/** @type {string} */ path) => floors.findIndex((rooms) => rooms.some((room) => isIn(path, room)))
  if (floorOf(target) > floorOf(file)) return true
  return innerFloors.some((folders) => {
    const from = folders.findIndex((folder) => isIn(file, folder))
    return from >= 0 && folders.findIndex((folder) => isIn(target, folder)) > from
  })
}
