import { I18n } from '@lingui/core'
import { type CompiledMessage, compileMessageOrThrow } from '@lingui/message-utils/compileMessage'
import { generateMessageId } from '@lingui/message-utils/generateMessageId'
import { createAtom, transaction } from 'mobx'
import { Locale } from '../../enums/member'

/** What the arguments of a text stand for. A missing one shows nothing. */
export type MessageValues = Record<string, unknown>

/** A text that somebody else will translate. */
export interface MessageDescriptor {
  id: string
  values?: MessageValues
}

/** A text that stands for different words elsewhere. Translators see the context and get an entry for each. */
interface TextInContext {
  text: string
  context: string
}

/** Texts by id. */
type Block = Record<string, CompiledMessage>

/** By file, as JSON. */
const translations = import.meta.glob<() => string>('../../../locales/*.po', { eager: true, import: 'default' })
const english: Block = {}
/** Of the languages that have been active. */
const translated = new Map<string, Block>()
const activeLanguage = createAtom('active language')

/** What nobody has translated stays English. */
const inLanguage = (texts: Block, translation: Block): Block =>
  Object.fromEntries(Object.entries(texts).map(([id, text]) => [id, translation[id] ?? text]))

class Catalogue extends I18n {
  /** Observers see the language change once, with all its texts. */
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

/** This process's texts in all languages, of which one is active. */
export const i18n = new Catalogue({})
i18n.on('change', () => activeLanguage.reportChanged())
i18n.activate(Locale.English)

/**
 * Adds English texts, and answers the ids by which `translate` finds them. Texts may hold arguments and plurals:
 * `defineMessages({ cancel: 'Cancel', rides: '{count, plural, one {# ride} other {# rides}} in {year}' })`.
 * `{ text: 'Open', context: 'a workout' }` keeps apart what only English says in one word.
 * Only files named `messages.ts` call it. They import nothing but this and enumerations, as `npm run messages` reads them for
 * the translators.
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

/** Observers that call this follow it. */
export function displayLanguage(): Locale {
  activeLanguage.reportObserved()
  return i18n.locale as Locale
}

/**
 * The text in the active language. Observers that call this follow another language at once.
 * A text that is translated already comes back as it is.
 */
export function translate(message: string | MessageDescriptor, values?: MessageValues): string {
  activeLanguage.reportObserved()
  const { id, values: own = values } = typeof message === 'string' ? { id: message } : message
  // Names that members give to things come here too, and one may be "constructor".
  if (!Object.hasOwn(i18n.messages, id)) return id
  const text = i18n._(id, own)
  const parts = i18n.messages[id]
  return Array.isArray(parts) && parts.some((part) => typeof part !== 'string') ? text.trim() : text
}
