import axe from 'axe-core'
import { afterEach, expect, test } from 'vitest'
import { Locale } from '../../../enums/member'
import { i18n } from '../../../members/locale/catalog'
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

afterEach(() => i18n.activate(Locale.English))

const german = scenes.filter(([name]) => name.endsWith('.German'))

test.each(german)('In %s no text leaves its frame', async (_, Scene) => {
  i18n.activate(Locale.German)
  await renderScene(Scene, { locale: Locale.German })
  await document.fonts.ready
  await expect.poll(() => textsOutside(document.body)).toEqual([])
})
