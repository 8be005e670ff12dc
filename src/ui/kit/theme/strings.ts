import type { ProgressionId } from '../../../enums/progression'
import { translate } from '../../../members/locale/catalog'
import { english, englishProgressionNames, messages, progressionMessages } from './messages'

/** What the kit's components say by themselves. */
export type TranslatableStrings = typeof english & { progressionNames: Record<ProgressionId, string> }

export type TranslatedStrings = Partial<typeof english> & { progressionNames?: Partial<Record<ProgressionId, string>> }

export const englishStrings: TranslatableStrings = { ...english, progressionNames: englishProgressionNames }

/** In the language of this window. */
export const translatedStrings = (): TranslatedStrings => ({
  ...translateAll(messages),
  progressionNames: translateAll(progressionMessages),
})

const translateAll = <Key extends string | number>(ids: Readonly<Record<Key, string>>) =>
  Object.fromEntries(Object.entries<string>(ids).map(([key, id]) => [key, translate(id)])) as Record<Key, string>

/** English wherever a translation is missing or no text. */
export const withEnglish = ({ progressionNames, ...translated }: TranslatedStrings): TranslatableStrings => ({
  ...english,
  ...textsOf(translated),
  progressionNames: { ...englishStrings.progressionNames, ...textsOf(progressionNames ?? {}) },
})

const textsOf = (texts: object) => Object.fromEntries(Object.entries(texts).filter(([, text]) => typeof text === 'string'))
