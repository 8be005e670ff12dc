/*
 * Renders providers in a browser and reads the theme back from the text of small components and
 * from the page's root element. That element, the focus listeners and the active language outlive
 * a single component, so tests that change them by hand also put them back. Texts are checked
 * twice: as plain data through `withEnglish`, and rendered through the providers.
 */
import { createContext } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Locale } from '../../../enums/member'
import { ProgressionId } from '../../../enums/progression'
import { i18n } from '../../../members/locale/catalog'
import { ThemeMode } from '../tokens'
import { AppThemeProvider } from './app-theme-provider'
import { startFocusModalityTracking } from './focus-modality'
import { createSharedContext } from './shared-context'
import { type TranslatedStrings, withEnglish } from './strings'
import { currentTheme } from './theme'
import { ThemeProvider, withOptionalThemeProvider } from './theme-provider'

const CloseText = () => currentTheme().translatableStrings.close

/**
 * The wrapper takes `mode` and `locale` for itself and passes only `end` on, which separates the
 * outputs of neighbouring copies in the container's text.
 */
const Facts = withOptionalThemeProvider(function ThemeFacts({ end }: { end: string }) {
  const { mode, locale, translatableStrings } = currentTheme()
  return [mode, locale, translatableStrings.close].join() + end
})

const root = document.documentElement
const modality = () => root.getAttribute('data-focus-modality')

test('The page knows whether the keyboard or the pointer moved the focus last', async () => {
  const screen = await render(
    <ThemeProvider>
      <input aria-label="First" />
      <input aria-label="Second" />
    </ThemeProvider>,
  )
  await userEvent.click(screen.getByLabelText('First'))
  expect(modality()).toBe('pointer')
  await userEvent.keyboard('{Control>}s{/Control}')
  // The attribute is written only on `focusin`, so without this move the next check would pass
  // even if Ctrl+S had counted as keyboard use.
  screen.getByLabelText('Second').element().focus()
  expect(modality()).toBe('pointer')
  // Shift isn't among the modifiers that are ignored, so Shift+Tab counts as keyboard use.
  await userEvent.tab({ shift: true })
  expect(modality()).toBe('keyboard')
  await screen.unmount()
  expect(modality()).toBeNull()
})

test('Focus tracking ends when its last user has stopped it, even if one stops it twice', () => {
  const first = startFocusModalityTracking()
  const second = startFocusModalityTracking()
  first()
  // The second call must not count again: two callers less two calls would be 0, and the listeners
  // would vanish while `second` still needs them.
  first()
  // This event doesn't bubble, but the listener on `document` captures it on its way down to the
  // root element.
  root.dispatchEvent(new FocusEvent('focusin'))
  expect(modality()).toBe('keyboard')
  second()
  // Stopping has already removed the attribute. Only another event shows that the listener is gone
  // too, as it would set the attribute again.
  root.dispatchEvent(new FocusEvent('focusin'))
  expect(modality()).toBeNull()
})

test('Only the outermost provider colours native controls', async () => {
  const { rerender } = await render(<ThemeProvider mode={ThemeMode.Dark} />)
  expect(getComputedStyle(root).colorScheme).toBe('dark')
  const nested = <ThemeProvider mode={ThemeMode.Dark} />
  await rerender(<ThemeProvider mode={ThemeMode.Light}>{nested}</ThemeProvider>)
  expect(getComputedStyle(root).colorScheme).toBe('light')
})

test("Texts that are missing or aren't texts stay English", () => {
  // The undefined name must be filtered out, not just spread, or it would overwrite the English
  // one.
  const translated = { close: 5, today: 'Heute', progressionNames: { 84: 'Süßer Punkt', 83: undefined } } as unknown as TranslatedStrings
  const strings = withEnglish(translated)
  expect({ close: strings.close, today: strings.today, bike: strings.bike }).toEqual({ close: 'Close', today: 'Heute', bike: 'Bike' })
  expect(strings.progressionNames).toMatchObject({ [ProgressionId.SweetSpot]: 'Süßer Punkt', [ProgressionId.Threshold]: 'Threshold' })
})

test('For a new language, the same function is called again for its texts', async () => {
  const getTranslatableStrings = vi.fn(() => ({ close: 'Schließen' }))
  const at = (locale: Locale) => (
    <ThemeProvider locale={locale} getTranslatableStrings={getTranslatableStrings}>
      <CloseText />
    </ThemeProvider>
  )
  const { container, rerender } = await render(at(Locale.English))
  // The mock stays the same function while its text changes, so the next render with the same
  // locale keeps the memoized text.
  getTranslatableStrings.mockReturnValue({ close: 'Fermer' })
  await rerender(at(Locale.English))
  expect(container.textContent).toBe('Schließen')
  await rerender(at(Locale.French))
  expect(container.textContent).toBe('Fermer')
})

test('A component with a language of its own ignores the theme around it', async () => {
  const { container } = await render(
    <ThemeProvider mode={ThemeMode.Dark} getTranslatableStrings={() => ({ close: 'Schließen' })}>
      <Facts end=";" />
      <Facts end="." locale={Locale.French} />
    </ThemeProvider>,
  )
  // Without props of its own, the first copy reads the outer theme. The second gets a new provider
  // with the defaults for all but the locale: light, and English texts even though the locale is
  // French.
  expect(container.textContent).toBe('dark,en-US,Schließen;light,fr-FR,Close.')
  expect(Facts.displayName).toBe('withOptionalThemeProvider(ThemeFacts)')
})

test('Copies of the kit share their contexts', () => {
  const context = createSharedContext('TestContext.v1', 1)
  // The second call finds the first context in the global registry, so its default value 2 is
  // ignored.
  expect(createSharedContext('TestContext.v1', 2)).toBe(context)
  expect(Object.getOwnPropertySymbols(globalThis).map(String)).toContain('Symbol(@glimmerfenn/mosswhorl-dom.react19.TestContext.v1)')
  expect(context).not.toBe(createContext(1))
})

test("The application's screens follow the language of their window", async () => {
  const { container } = await render(
    <AppThemeProvider>
      <Facts end="." />
    </AppThemeProvider>,
  )
  expect({ containerTextContent: container.textContent, lang: root.lang }).toEqual({
    containerTextContent: 'dark,en-US,Close.',
    lang: 'en-US',
  })
  i18n.activate(Locale.German)
  // The change starts outside of React, so the test polls until both the text and the page's
  // language have followed.
  await expect.poll(() => [container.textContent, root.lang]).toEqual(['dark,de,Schließen.', 'de'])
  i18n.activate(Locale.English)
})
