// Updates the files in `locales/` after a change of the English texts: adds new texts, removes those that are gone, keeps the translations.
// With a language code, such as fr-FR, it creates the file of that language.
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { generateMessageId } from '@lingui/message-utils/generateMessageId'
import { runnerImport } from 'vite'
import { translationFormat } from './translations.js'

const { Locale } = await load('src/enums/member.ts')
const codes = Object.values(Locale)
const newLanguage = process.argv[2]
if (newLanguage && !codes.includes(newLanguage)) {
  console.error(`The application has no language "${newLanguage}". Please give one of ${codes.join(', ')}.`)
  process.exit(1)
}

mkdirSync('locales', { recursive: true })
const english = await englishTexts()
for (const file of new Set([
  ...readdirSync('locales').filter((file) => file.endsWith('.po')),
  ...(newLanguage ? [`${newLanguage}.po`] : []),
])) {
  const path = join('locales', file)
  const existing = existsSync(path) ? readFileSync(path, 'utf8') : null
  const context = { locale: basename(file, '.po'), sourceLocale: Locale.English, filename: path, existing }
  const known = existing ? await translationFormat.parse(existing, context) : {}
  const texts = english.map(([id, text]) => [id, { translation: '', ...known[id], ...text }])
  writeFileSync(path, await translationFormat.serialize(Object.fromEntries(texts), context))
  const missing = texts.filter(([, { translation }]) => !translation).length
  console.log(`${path}: ${texts.length} texts${missing > 0 ? `, ${missing} of them not translated yet` : ''}`)
}

/** Collects all English texts of the application by id, each with the first file that defines it. */
async function englishTexts() {
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).map((file) => `src/${file.replaceAll('\\', '/')}`)
  const texts = new Map()
  for (const file of files.filter((file) => basename(file) === 'messages.ts').sort())
    for (const defined of Object.values(await load(file)))
      for (const value of Object.values(defined)) {
        const { text: message, context } = typeof value === 'string' ? { text: value, context: undefined } : value
        const id = generateMessageId(message, context)
        if (!texts.has(id)) texts.set(id, { message, context, origin: [[file]] })
      }
  return [...texts]
}

/**
 * Loads a file that defines texts. Its exports then contain the English texts themselves, where the application gets their ids.
 * @param {string} file @returns {Promise<any>}
 */
async function load(file) {
  const catalogue = '\0catalogue'
  const plugin = {
    name: 'texts-as-defined',
    enforce: /** @type {const} */ ('pre'),
    /** @param {string} path */
    resolveId: (path) => (path.endsWith('/locale/catalog') ? catalogue : undefined),
    /** @param {string} path */
    load: (path) => (path === catalogue ? 'export const defineMessages = (texts) => texts' : undefined),
  }
  return (await runnerImport(`./${file}`, { configFile: false, logLevel: 'error', plugins: [plugin] })).module
}
