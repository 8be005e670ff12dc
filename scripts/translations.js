import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { fileURLToPath } from 'node:url'
import { formatter } from '@lingui/format-po'
import { compileMessageOrThrow } from '@lingui/message-utils/compileMessage'

/** Reads and writes translation files (.po), in the form in which translators edit them. */
export const translationFormat = formatter({ lineNumbers: false })

/** Module whose function `readNow` reads a file of the application, for a page or for a Node process. @param {string} name */
const reader = (name) => JSON.stringify(fileURLToPath(new URL(`../src/members/locale/${name}.ts`, import.meta.url)))

/**
 * Vite plugin that turns an imported translation file into a function that loads its texts as JSON. Built programs read the file only
 * when that function is called: all languages together would delay every window, and take 3 MB of memory in each Node process.
 * @param {{ isInline?: boolean }} [options] With `isInline`, the texts are in the program itself.
 * @returns {import('vite').Plugin}
 */
export const translations = ({ isInline = false } = {}) => ({
  name: 'translations',
  async load(path) {
    if (!path.endsWith('.po')) return
    const texts = await compiledOnce(path)
    const { config, mode } = this.environment
    if (isInline || mode !== 'build') return `export default () => ${JSON.stringify(texts)}`
    const file = this.emitFile({ type: 'asset', name: `${basename(path, '.po')}.json`, source: texts })
    return `import { readNow } from ${reader(config.consumer === 'client' ? 'read-now' : 'read-now-in-node')}
export default () => readNow(import.meta.ROLLUP_FILE_URL_${file})`
  },
})

/** Compiled texts by file, each with the source that they come from. @type {Map<string, { source: string, texts: Promise<string> }>} */
const compiledFiles = new Map()

/**
 * Calls `compileTranslations` only once for each file, as that takes seconds for all of them. A build asks again for every program that it
 * builds.
 * @param {string} path
 */
function compiledOnce(path) {
  const source = readFileSync(path, 'utf8')
  const known = compiledFiles.get(path)
  if (known?.source === source) return known.texts
  const texts = compileTranslations(path)
  compiledFiles.set(path, { source, texts })
  return texts
}

/**
 * Compiles a translation file to JSON of its texts by id. Texts without a translation are left out. It's an error if a translation has
 * other placeholders than the English text, for example if a number is missing.
 * @param {string} path
 */
export async function compileTranslations(path) {
  const locale = basename(path, '.po')
  const texts = Object.entries(await translationFormat.parse(readFileSync(path, 'utf8'), { locale, sourceLocale: '', filename: path }))
  const compiled = texts
    .filter(([, { translation }]) => translation)
    .map(([id, { message = '', translation = '' }]) => {
      try {
        const text = compile(translation)
        const faults = differences(compile(message), text, locale)
        if (faults.length > 0) throw new Error(faults.join(', '))
        return [id, text]
      } catch (error) {
        throw new Error(`${path}: please correct the translation "${translation}" of "${message}". ${error}`)
      }
    })
  return JSON.stringify(Object.fromEntries(compiled))
}

/**
 * Compiles a text, and removes undefined fields of its plurals, which JSON doesn't have.
 * @param {string} text @returns {Text}
 */
const compile = (text) => JSON.parse(JSON.stringify(compileMessageOrThrow(text)))

/**
 * @typedef {string | (string | [name: string, kind?: string, forms?: Record<string, Text>])[]} Text As it is compiled.
 * @param {Text} english @param {Text} translated @param {string} locale
 */
function differences(english, translated, locale) {
  const wanted = new Set(pieces(english))
  const found = new Set(pieces(translated))
  const rules = new Intl.PluralRules(locale)
  // The plural forms that a language needs for the numbers from 0 to 199. Some languages have more, but for fractions or millions only.
  const needed = new Set(Array.from({ length: 200 }, (_, count) => rules.select(count)))
  const known = new Set(/** @type {string[]} */ (rules.resolvedOptions().pluralCategories))
  return [
    ...[...wanted].filter((piece) => !found.has(piece)).map((piece) => `${piece} is missing`),
    // A translation may have a plural where the English text has none, as in some languages more words change with a number.
    ...[...found].filter((piece) => !wanted.has(piece) && !piece.includes(',')).map((piece) => `${piece} is not in the English text`),
    ...plurals(translated).flatMap((forms) => [
      ...[...needed].filter((form) => !forms.includes(form)).map((form) => `a plural lacks "${form}"`),
      ...forms.filter((form) => !known.has(form) && !/^\d+$/.test(form)).map((form) => `there is no plural form "${form}"`),
    ]),
  ]
}

/**
 * Lists the placeholders and tags of a text, which a translation must have as well.
 * @param {Text} text @returns {string[]}
 */
function pieces(text) {
  if (typeof text === 'string') return text.match(/<\/?\w+\/?>/g) ?? []
  return text.flatMap((part) => {
    if (typeof part === 'string') return pieces(part)
    const [name, kind, forms = {}] = part
    return [`{${name}}`, ...(kind ? [`{${name}, ${kind}}`] : []), ...Object.values(forms).flatMap(pieces)]
  })
}

/**
 * Lists the forms of each plural in a text, such as `one` and `other`.
 * @param {Text} text
 */
const plurals = (text) =>
  typeof text === 'string' ? [] : text.flatMap(([, kind, forms]) => (kind === 'plural' && forms ? [Object.keys(forms)] : []))
