import { readFileSync } from 'node:fs'
import { formatter } from '@lingui/format-po'
import { compileMessageOrThrow } from '@lingui/message-utils/compileMessage'

/** Files of translations, as translators get them. */
export const translationFormat = formatter({ lineNumbers: false })

/** Lets code import a file of translations as texts by id, ready to be filled in. Texts that nobody has translated yet are left out. */
export const translations = () => ({
  name: 'translations',
  /** @param {string} path */
  async load(path) {
    if (!path.endsWith('.po')) return
    const texts = Object.entries(
      await translationFormat.parse(readFileSync(path, 'utf8'), { locale: null, sourceLocale: '', filename: path }),
    )
    const compiled = texts
      .filter(([, { translation }]) => translation)
      .map(([id, { translation = '' }]) => {
        try {
          return [id, compileMessageOrThrow(translation)]
        } catch (error) {
          throw new Error(`${path}: please correct the translation "${translation}". ${error}`)
        }
      })
    return `export default ${JSON.stringify(Object.fromEntries(compiled))}`
  },
})
