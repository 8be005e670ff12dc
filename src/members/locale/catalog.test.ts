import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { autorun } from 'mobx'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { translations } from '../../../scripts/translations.js'
import { Locale } from '../../enums/member'
import { defineMessages, i18n, translate } from './catalog'

const messages = defineMessages({
  logIn: 'Log In',
  rides: ' {count, plural, one {# ride} other {# rides}} with {name} ',
  tagged: "Don't <0>stop</0>",
})

afterEach(() => i18n.activate(Locale.English))

test('Texts have fixed ids, and take values', () => {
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
  expect(cases.map(([id, values]) => translate(id, { ...values }))).toEqual(cases.map(([, , text]) => text))
  expect(translate({ id: messages.rides, values: { count: 2, name: 'Bo' } }, { count: 1 })).toBe('2 rides with Bo')
})

test('Observers follow the language, and a language without translations speaks English', () => {
  const seen: string[] = []
  const stop = autorun(() => seen.push(translate(messages.logIn)))
  i18n.activate(Locale.German)
  i18n.activate(Locale.Korean)
  stop()
  i18n.activate(Locale.German)
  expect(seen).toEqual(['Log In', 'Anmelden', 'Log In'])
})

test('The build takes what is translated, and names what it cannot read', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'locales-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'de.po')
  const build = (translation: string) => {
    writeFileSync(file, `msgid "Log In"\nmsgstr "${translation}"\n\nmsgid "Close"\nmsgstr ""\n`)
    return translations().load(file)
  }
  expect(await build('Hallo {name}')).toBe('export default {"ADVQ46":["Hallo ",["name"]]}')
  await expect(build('Hallo {name')).rejects.toThrow(`${file}: please correct the translation "Hallo {name"`)
})
