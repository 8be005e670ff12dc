import { I18n } from '@lingui/core'
import { type CompiledMessage, compileMessageOrThrow } from '@lingui/message-utils/compileMessage'
import { generateMessageId } from '@lingui/message-utils/generateMessageId'
import { createAtom, transaction } from 'mobx'
import { Locale } from '../../enums/member'

/** The values that replace the placeholders of a text, such as `{count}`, by their names. A missing value is shown as an empty text. */
export type MessageValues = Record<string, unknown>

/** A text of the screens that is translated only when it's shown. */
export interface MessageDescriptor {
  id: string
  values?: MessageValues
}

/** A text that has several meanings in English. Translators see the context and translate each meaning separately. */
interface TextInContext {
  text: string
  context: string
}

/** Compiled texts by their id. */
type Block = Record<string, CompiledMessage>

/** Functions that return the translations of a language as JSON, by the path of the language's file. */
const translations = import.meta.glob<() => string>('../../../locales/*.po', { eager: true, import: 'default' })
const english: Block = {}
/** The translated texts of each language that has been active since the start. */
const translated = new Map<string, Block>()
const activeLanguage = createAtom('active language')

/** Returns the texts in one language. A text without a translation stays English. */
const inLanguage = (texts: Block, translation: Block): Block =>
  Object.fromEntries(Object.entries(texts).map(([id, text]) => [id, translation[id] ?? text]))

class Catalogue extends I18n {
  /**
   * Changes the language of the screens, and loads its translations if needed. Both happen in one transaction, so that observers run only
   * once.
   */
  override activate(locale: string) {
    transaction(() => {
      if (!translated.has(locale)) {
        const translation = JSON.parse(translations[`../../../locales/${locale}.po`]?.() ?? '{}')
        translated.set(locale, translation)
        this.load(locale, inLanguage(english, translation))
      }
      super.activate(locale)
    })
  }
}

/** The texts of the screens in all languages, and the active language of this process. */
export const i18n = new Catalogue({})
i18n.on('change', () => activeLanguage.reportChanged())
i18n.activate(Locale.English)

/**
 * Registers English texts of the screens and returns their ids, which `translate` takes. Texts may have placeholders and plurals:
 * `defineMessages({ cancel: 'Cancel', rides: '{count, plural, one {# ride} other {# rides}} in {year}' })`. `{ text: 'Open', context: 'a
 * workout' }` separates the meanings of a word that other languages translate differently.
 *
 * Call this only in files named `messages.ts`, and import only this module and enumerations there: `npm run messages` runs them to collect
 * the texts for translators.
 */
export function defineMessages<Key extends string | number>(texts: Record<Key, string | TextInContext>): Readonly<Record<Key, string>> {
  const messages = Object.entries<string | TextInContext>(texts).map(([key, value]) => {
    const { text, context } = typeof value === 'string' ? { text: value, context: undefined } : value
    return { key, id: generateMessageId(text, context), text: compileMessageOrThrow(text) }
  })
  const added: Block = Object.fromEntries(messages.map(({ id, text }) => [id, text]))
  Object.assign(english, added)
  i18n.load(Object.fromEntries([...translated].map(([locale, translation]) => [locale, inLanguage(added, translation)])))
  return Object.fromEntries(messages.map(({ key, id }) => [key, id])) as Record<Key, string>
}

/** Returns the language of the screens. Observers that call this run again when it changes. */
export function displayLanguage(): Locale {
  activeLanguage.reportObserved()
  return i18n.locale as Locale
}

/**
 * Returns the text with this id in the language of the screens. Observers that call this run again when the language changes. A text that
 * isn't a known id, such as an already translated one, is returned unchanged.
 */
export function translate(message: string | MessageDescriptor, values?: MessageValues): string {
  activeLanguage.reportObserved()
  const { id, values: own = values } = typeof message === 'string' ? { id: message } : message
  // Look only for the object's own keys: names that members have typed are passed here, too, and one may be "constructor".
  if (!Object.hasOwn(i18n.messages, id)) return id
  const text = i18n._(id, own)
  const parts = i18n.messages[id]
  return Array.isArray(parts) && parts.some((part) => typeof part !== 'string') ? text.trim() : text
}
