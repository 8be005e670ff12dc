import { expect, onTestFinished, test, vi } from 'vitest'
import { TestApp } from './app'

test.runIf(process.platform === 'linux')("A first start speaks the system's language", async () => {
  vi.stubEnv('LC_ALL', 'de_AT.UTF-8')
  const app = new TestApp()
  onTestFinished(() => app.dispose())
  await app.start()
  const login = await app.page('login', 'Anmelden')
  expect(await login.getByLabel('Passwort').getAttribute('placeholder')).toBe('Passwort eingeben')
})
