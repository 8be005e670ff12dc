import { DateTime, Settings } from 'luxon'
import { observable, runInAction } from 'mobx'
import { afterEach, expect, test, vi } from 'vitest'
import { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { TaggedLogger } from '../../core/logging/tagged-logger'
import { EntityChangeManager } from '../../db/changes'
import { createTestDatabase } from '../../db/test-database'
import { Locale } from '../../enums/member'
import { GlobalSettingKey, GlobalSettingRepository } from '../global-settings'
import type { Member } from '../member'
import { i18n } from './catalog'
import { DefaultLanguageService, LanguageService, LocaleService, TranslationService } from './language-services'

const settings = new GlobalSettingRepository(await createTestDatabase(), new EntityChangeManager(new MessageBus(), console.error))
const key = GlobalSettingKey.LastUsedLocale
const stored = async () => (await settings.find(key))?.value

afterEach(() => settings.deleteById(key))

/** Creates the classes that choose a window's language, on a computer with this system language. Nobody is signed in yet. */
async function open(systemLocale: string, lastTime?: string) {
  if (lastTime) await settings.upsert({ id: key, value: lastTime })
  const bus = new MessageBus()
  const said: unknown[] = []
  bus.subscribe(MessageType.LocaleChanged, ({ locale }) => void said.push(locale))
  bus.subscribe(MessageType.TrackedAction, ({ value }) => void said.push(value))
  const current = observable.box<Member | null>(null, { deep: false })
  const signIn = (member: Partial<Member> | null) => runInAction(() => current.set(member as Member | null))
  const members = {
    get current() {
      return current.get()
    },
    update: vi.fn(async (changes: object) => signIn({ ...current.get(), ...changes })),
    updateFromWebService: vi.fn(async (changes: object) => signIn({ ...current.get(), ...changes })),
  }
  const syncTranslations = vi.fn(async () => true)
  const locale = new LocaleService({ systemLocale }, bus)
  const data = new LanguageService(bus, members, locale)
  const screens = new DefaultLanguageService(settings, { systemLocale })
  const log = new TaggedLogger('test', { log() {} })
  const translations = new TranslationService(members, bus, screens, { syncTranslations }, { systemLocale }, log)
  return { bus, said, signIn, members, syncTranslations, locale, data, screens, translations }
}

const { English, German, French, Japanese, PortugueseBr } = Locale

test.each([
  ['de', undefined, German],
  ['en-GB', undefined, English],
  ['de', 'ja-JP', Japanese],
  ['de', 'sv-SE', German],
])('A computer with the language %s that last showed %s starts with %s', async (system, lastTime, language) => {
  const { screens, locale } = await open(system, lastTime)
  await screens.restored
  expect([screens.selectedLanguage, i18n.locale, Settings.defaultLocale, await stored()]).toEqual(Array(4).fill(language))
  expect(locale.currentLocale).toBe(system)
})

test("The member's language replaces the stored one, even while that is still being read", async () => {
  const { screens, signIn, members, said, data } = await open('de', 'ja-JP')
  signIn({ id: 7, locale: PortugueseBr })
  await screens.restored
  await expect.poll(stored).toBe(PortugueseBr)
  expect([screens.selectedLanguage, data.selectedLanguage, members.update.mock.calls]).toEqual([PortugueseBr, PortugueseBr, []])
  expect(said).toEqual(['de', PortugueseBr, { action: 'LanguageChanged', value: PortugueseBr }])
  expect(DateTime.utc(2026, 3, 1).toLocaleString({ month: 'long' })).toBe('março')
})

test("The member's language replaces the stored one also when it's the computer's language", async () => {
  const { screens, signIn } = await open('de', 'ja-JP')
  signIn({ id: 7, locale: German })
  await screens.restored
  expect({ selectedLanguage: screens.selectedLanguage, stored: await stored() }).toEqual({ selectedLanguage: German, stored: German })
})

test("A member without a language gets the computer's language if it's supported", async () => {
  const french = await open('fr-FR', 'de')
  await french.screens.restored
  french.signIn({ id: 7, locale: null })
  expect(french.members.update.mock.calls).toEqual([[{ locale: French, isWorkoutTextHidden: false }]])
  await expect.poll(() => french.syncTranslations.mock.calls.length).toBe(1)
  await french.translations.resetLocale()
  expect(french.members.current?.locale).toBe(French)

  const british = await open('en-GB', 'de')
  await british.screens.restored
  british.signIn({ id: 7, locale: null })
  expect({ updateCalls: british.members.update.mock.calls, selectedLanguage: british.screens.selectedLanguage }).toEqual({
    updateCalls: [],
    selectedLanguage: German,
  })
})

test('A language that was chosen on a web page is taken over, but not sent back', async () => {
  const { bus, signIn, members, syncTranslations, screens } = await open('en-US')
  const choose = (locale: string) => bus.publish({ type: MessageType.WebViewMessage, data: { msg: 'locale-changed', locale } })
  await choose('de')
  signIn({ id: 7, locale: English })
  for (const locale of ['en-US', 'sv-SE', 'de', 'de']) await choose(locale)
  expect({ updateFromWebServiceCalls: members.updateFromWebService.mock.calls, updateCalls: members.update.mock.calls }).toEqual({
    updateFromWebServiceCalls: [[{ locale: German }]],
    updateCalls: [],
  })
  await expect.poll(() => syncTranslations.mock.calls.length).toBe(1)
  expect(screens.selectedLanguage).toBe(German)
})

test('The sign-in screen takes over the language that was chosen in another window', async () => {
  const login = await open('en-US')
  await login.screens.restored
  const main = await open('en-US')
  await main.screens.restored
  await main.translations.changeLanguage(German)
  await expect.poll(stored).toBe(German)
  await login.translations.refreshLanguage()
  expect(login.screens.selectedLanguage).toBe(German)
})
