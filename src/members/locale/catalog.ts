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

/** A language that has been active since the start. */
interface LoadedLanguage {
  /** All translations. A text without one stays English. */
  translation: Block
  /** The texts that have been used since the start. */
  texts: Block
}

/** Functions that return the translations of a language as JSON, by the path of the language's file. */
const translations = import.meta.glob<() => string>('../../../locales/*.po', { eager: true, import: 'default' })
/** The English texts that have been used since the start. */
const english: Block = {}
const loaded = new Map<string, LoadedLanguage>()
/** For each text that was defined but never used, a function that makes it known. */
const unused = new Set<() => void>()
const activeLanguage = createAtom('active language')

class Catalogue extends I18n {
  /**
   * Changes the language of the screens, and loads its translations if needed. Both happen in one transaction, so that observers run only
   * once.
   */
  override activate(locale: string) {
    transaction(() => {
      if (!loaded.has(locale)) {
        const translation: Block = JSON.parse(translations[`../../../locales/${locale}.po`]?.() ?? '{}')
        const texts = Object.fromEntries(Object.entries(english).map(([id, text]) => [id, translation[id] ?? text]))
        loaded.set(locale, { translation, texts })
        // The library keeps this object itself, not a copy. So it also finds the texts that `add` writes there later.
        this.load(locale, texts)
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
  const ids = {} as Record<Key, string>
  for (const [key, value] of Object.entries<string | TextInContext>(texts)) {
    const { text, context } = typeof value === 'string' ? { text: value, context: undefined } : value
    let id: string | undefined
    // The id is computed when it's first needed. Windows would open later if they did that for all texts at their start.
    const use = () => {
      unused.delete(use)
      id ??= add(text, context)
      return id
    }
    unused.add(use)
    Object.defineProperty(ids, key, { get: use, enumerable: true })
  }
  return ids
}

/** Makes a text known in all languages that are loaded, and returns its id. */
function add(text: string, context: string | undefined): string {
  const id = generateMessageId(text, context)
  const compiled = compileMessageOrThrow(text)
  english[id] = compiled
  for (const { translation, texts } of loaded.values()) texts[id] = translation[id] ?? compiled
  return id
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
  if (!isKnown(id)) return id
  const text = i18n._(id, own)
  const parts = i18n.messages[id]
  return Array.isArray(parts) && parts.some((part) => typeof part !== 'string') ? text.trim() : text
}

/** Whether this is the id of a text. Names that members have typed are passed here, too. */
function isKnown(id: string): boolean {
  // Looks only for the object's own keys, as a name may be "constructor".
  const isUsed = () => Object.hasOwn(i18n.messages, id)
  // The id may come from another process, while this one has only defined the text.
  if (!isUsed() && /^[\w+/]{6}$/.test(id)) for (const use of unused) use()
  return isUsed()
}
