/*
 * Checks how English texts become short ids, how ids become texts in the active language, and how
 * the build compiles translation files. The language is state shared by the whole module, so tests
 * that switch it affect later ones unless it is set back.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { autorun } from 'mobx'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { compileTranslations } from '../../../scripts/translations.js'
import { Locale } from '../../enums/member'
import { defineMessages, i18n, translate } from './catalog'

const messages = defineMessages({
  logIn: 'Log In',
  rides: ' {count, plural, one {# ride} other {# rides}} with {name} ',
  tagged: "Don't <0>stop</0>",
})

// Restores English even when a test fails while German is active.
afterEach(() => i18n.activate(Locale.English))

test('Texts have fixed ids and take values', () => {
  expect(messages.logIn).toBe('ADVQ46')
  const cases: [string, object | undefined, string][] = [
    [messages.logIn, undefined, 'Log In'],
    [messages.rides, { count: 1, name: 'Ada' }, '1 ride with Ada'],
    [messages.rides, { count: 12_000 }, '12,000 rides with'],
    [messages.tagged, undefined, "Don't <0>stop</0>"],
    ['Already translated {0} ', undefined, 'Already translated {0} '],
    ['constructor', undefined, 'constructor'],
    ['', undefined, ''],
  ]
  // Missing values become empty and outer spaces are trimmed, so 12,000 rides without a name end
  // in "with". Unknown ids come back unchanged, spaces included, and "constructor" must not find
  // the property that every object inherits.
  expect(cases.map(([id, values]) => translate(id, { ...values }))).toEqual(cases.map(([, , text]) => text))
  // The result is ignored because the call itself registers the text. The id on the next line is
  // then known without having been passed along.
  defineMessages({ hello: 'Hello {name}' })
  expect(translate('OVaF9k', { name: 'Ada' }), 'an id from another process').toBe('Hello Ada')
  // Values inside the descriptor win over the second argument: count is 2, not 1.
  expect(translate({ id: messages.rides, values: { count: 2, name: 'Bo' } }, { count: 1 })).toBe('2 rides with Bo')
})

test('Observers follow the language, and texts without a translation stay English', () => {
  const seen: string[][] = []
  const stop = autorun(() => seen.push([translate(messages.logIn), translate(messages.tagged)]))
  i18n.activate(Locale.German)
  // Stopping first keeps the return to English from adding a third entry to `seen`.
  stop()
  i18n.activate(Locale.English)
  expect(seen).toEqual([
    ['Log In', "Don't <0>stop</0>"],
    ['Anmelden', "Don't <0>stop</0>"],
  ])
})

test("The build compiles translations and refuses those that don't match the English text", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'locales-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const build = (text: string, translation: string, locale = 'de') => {
    const file = join(folder, `${locale}.po`)
    writeFileSync(file, `msgid "${text}"\nmsgstr "${translation}"\n\nmsgid "Close"\nmsgstr ""\n`)
    return compileTranslations(file)
  }
  // "Close" has an empty translation and is left out, so it can fall back to English. The key is
  // the same id that `translate` takes for this text.
  expect(await build('Hello {name}', 'Hallo {name}')).toBe('{"OVaF9k":["Hallo ",["name"]]}')
  const days = '{n, plural, one {# day} other {# days}}'
  // Which plural forms are required depends on the language: Russian must have "few", while German
  // must not. Rows without a locale are built as German.
  const faults: [text: string, translation: string, fault: string, locale?: string][] = [
    ['Log In', 'Hallo {name', `${folder}/de.po: please correct the translation "Hallo {name" of "Log In"`],
    ['Hello {name}', 'Hallo', '{name} is missing'],
    ['<0>Stop</0>', '<0>Halt', '</0> is missing'],
    ['Log In', 'Hallo <1/>', '<1/> is not in the English text'],
    [days, '{n} Tage', '{n, plural} is missing'],
    [days, '{n, plural, one {# день} other {# дней}}', 'a plural lacks "few"', 'ru'],
    [days, '{n, plural, one {# Tag} few {# Tage} other {# Tage}}', 'no plural form "few"'],
  ]
  for (const [text, translation, fault, locale] of faults) await expect(build(text, translation, locale)).rejects.toThrow(fault)
  // An exact case such as `=1` is accepted although the English text has none.
  expect(await build(days, '{n, plural, =1 {una vez} one {# día} other {# días}}', 'es-ES')).toContain('una vez')
})

// The context changes the id but never appears in the displayed text.
test('One English word with two meanings has two entries for translators', () => {
  const open = defineMessages({ action: { text: 'Open', context: 'a file' }, state: { text: 'Open', context: 'not decided yet' } })
  expect(open.action).not.toBe(open.state)
  expect([open.action, open.state].map((id) => translate(id))).toEqual(['Open', 'Open'])
})
