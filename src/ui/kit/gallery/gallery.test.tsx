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

// The colour of provisional styling is there to be seen, not read, and cards of days that have passed step back.
const scenes = Object.entries(await allScenes()).filter(([name]) => !/(Provisional|card.Skipped)$/.test(name))

test.each(scenes)('In %s every control has a name and every text its contrast', async (_, Scene) => {
  for (const mode of Object.values(ThemeMode)) {
    const { unmount } = await renderScene(Scene, { mode })
    const { violations } = await axe.run({
      runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'],
      // The browser itself lets the keyboard reach what scrolls.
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
  // No window is smaller.
  await page.viewport(960, 640)
  // What a scene gives its components follows the language, too.
  const Following = observer(() => displayLanguage() && <Scene />)
  await renderScene(Following)
  // Dialogs of many cards show these a little later.
  await new Promise((resolve) => setTimeout(resolve, 200))
  for (const language of Object.values(Locale)) {
    i18n.activate(language)
    // Letters that no language before had are loaded when they are first drawn.
    await new Promise(requestAnimationFrame)
    await document.fonts.ready
    await expect.poll(() => textsOutside(document.body), { message: language }).toEqual([])
  }
})
