import axe from 'axe-core'
import { observer } from 'mobx-react-lite'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { Locale } from '../../../enums/member'
import { displayLanguage, i18n } from '../../../members/locale/catalog'
import { ThemeMode } from '../tokens'
import { textsOutside } from './cut-texts'
import { renderScene } from './render-scene'
import { allScenes } from './scenes'

// All examples of the component gallery except those that lack contrast on purpose: provisional styling must stand out, and cards of past
// days are dimmed.
const scenes = Object.entries(await allScenes()).filter(([name]) => !/(Provisional|card.Skipped)$/.test(name))

test.each(scenes)('In %s every control has a name and every text enough contrast', async (_, Scene) => {
  for (const mode of Object.values(ThemeMode)) {
    const { unmount } = await renderScene(Scene, { mode })
    const { violations } = await axe.run({
      runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'],
      // Switches off a rule about scrollable areas, as browsers make these reachable by keyboard by themselves.
      rules: { 'scrollable-region-focusable': { enabled: false } },
    })
    const faults = violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${mode}, ${id}: ${html}`))
    expect(faults).toEqual([])
    await unmount()
  }
})

const long = scenes.filter(([name]) => name.endsWith('.German'))

test.each(long)('In %s no text leaves its frame, in any language', async (_, Scene) => {
  const width = innerWidth
  const height = innerHeight
  onTestFinished(async () => {
    i18n.activate(Locale.English)
    await page.viewport(width, height)
  })
  // The smallest size of the application's main window.
  await page.viewport(960, 640)
  // Renders the example again in each language, as it may pass translated texts to its components.
  const Following = observer(() => displayLanguage() && <Scene />)
  await renderScene(Following)
  // Waits for dialogs with many cards, which show the cards only after a delay.
  await new Promise((resolve) => setTimeout(resolve, 200))
  for (const language of Object.values(Locale)) {
    i18n.activate(language)
    // If a language needs letters that no earlier one had, their font is loaded only when the letters are first drawn.
    await new Promise(requestAnimationFrame)
    await document.fonts.ready
    await expect.poll(() => textsOutside(document.body), { message: language }).toEqual([])
  }
})
