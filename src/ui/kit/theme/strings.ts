import type { ProgressionId } from '../../../enums/progression'
import { translate } from '../../../members/locale/catalog'
import { english, englishProgressionNames, messages, progressionMessages } from './messages'

/** Texts that are built into the components of `ui/kit`, and the names of the training zones. */
export type TranslatableStrings = typeof english & { progressionNames: Record<ProgressionId, string> }

export type TranslatedStrings = Partial<typeof english> & { progressionNames?: Partial<Record<ProgressionId, string>> }

export const englishStrings: TranslatableStrings = { ...english, progressionNames: englishProgressionNames }

/** The texts built into the components of `ui/kit`, in the language of this window. */
export const translatedStrings = (): TranslatedStrings => ({
  ...translateAll(messages),
  progressionNames: translateAll(progressionMessages),
})

const translateAll = <Key extends string | number>(ids: Readonly<Record<Key, string>>) =>
  Object.fromEntries(Object.entries<string>(ids).map(([key, id]) => [key, translate(id)])) as Record<Key, string>

/** Completes the translated texts with English ones, wherever a translation is missing or isn't a text. */
export const withEnglish = ({ progressionNames, ...translated }: TranslatedStrings): TranslatableStrings => ({
  ...english,
  ...textsOf(translated),
  progressionNames: { ...englishStrings.progressionNames, ...textsOf(progressionNames ?? {}) },
})

const textsOf = (texts: object) => Object.fromEntries(Object.entries(texts).filter(([, text]) => typeof text === 'string'))
