import { execFileSync } from 'node:child_process'
import { expect, onTestFinished, test, vi } from 'vitest'
import { SystemInfoProvider } from '../src/core/system-info'
import { Locale } from '../src/enums/member'
import { i18n, translate } from '../src/members/locale/catalog'
import { DefaultLanguageService } from '../src/members/locale/language-services'
import { browserLocale } from '../src/platform/main/locale'
import { thisComputer } from '../src/platform/node/computer'
import { messages } from '../src/ui/shell/sign-in/messages'
import { serviceForTests } from '../standins/web-service/test-client'
import { TestApp } from './app'

const onLinux = test.runIf(process.platform === 'linux')
const { running, ask } = serviceForTests()

const systems: [system: string, language: string, logIn: string][] = [
  ['zh_SG', 'zh-CN', '登录'],
  ['zh_HK', 'zh-TW', '登入'],
  ['nl_BE', 'nl', 'Inloggen'],
  ['en_GB', 'en-US', 'Log In'],
  ['fr_CA', 'fr-FR', 'Se connecter'],
  ['de_AT', 'de', 'Anmelden'],
  ['it_CH', 'it-IT', 'Accedi'],
  ['ja_JP', 'ja-JP', 'ログイン'],
  ['ko_KR', 'ko', '로그인'],
  ['pt_BR', 'pt-BR', 'Entrar'],
  ['pt_PT', 'pt-PT', 'Iniciar sessão'],
  ['ru_RU', 'ru', 'Войти'],
  ['es_MX', 'es-419', 'Iniciar sesión'],
  ['es_ES', 'es-ES', 'Iniciar sesión'],
]

onLinux('The first sign-in is in the language of the system, for each translated language', async () => {
  const found = []
  for (const [system] of systems) {
    const env = { ...process.env, LC_ALL: `${system}.UTF-8` }
    const locale = execFileSync(process.execPath, ['-p', 'Intl.DateTimeFormat().resolvedOptions().locale'], {
      env,
      encoding: 'utf8',
    }).trim()
    const { systemLocale } = new SystemInfoProvider(thisComputer, () => browserLocale(locale))
    await new DefaultLanguageService({ find: async () => null, save: async () => true }, { systemLocale }).restored
    found.push([system, i18n.locale, translate(messages.logIn)])
  }
  i18n.activate(Locale.English)
  expect(found).toEqual(systems)
})

onLinux('Windows use the language of the system, then that of the member, and all follow a change on the account page', async () => {
  vi.stubEnv('LC_ALL', 'ja_JP.UTF-8')
  const ana = { firstName: 'Ana', lastName: 'Fenn', username: 'ana', password: 'pedal', locale: Locale.English }
  await ask('POST standin/members', ana)
  const app = new TestApp(running())
  onTestFinished(() => app.dispose())
  await app.start()
  const login = await app.page('login', 'ログイン')
  expect(await login.evaluate('document.documentElement.lang')).toBe('ja-JP')
  await login.locator('input').first().fill(ana.username)
  await login.locator('input[type=password]').fill(ana.password)
  await login.getByRole('button', { name: 'ログイン' }).click()
  const main = await app.main()
  await main.getByRole('link', { name: 'Account' }).click()
  await main.frameLocator('[name=hosted-page]').getByLabel('Language').selectOption('Deutsch')
  await main.getByRole('link', { name: 'Abmelden' }).click()
  await app.page('login', 'Anmelden')
  // After a crash, the page of the sign-in window loads again.
  const answer = await login.reload()
  expect(await answer!.text(), 'the first frame has the new language').toContain('Anmelden')
})
