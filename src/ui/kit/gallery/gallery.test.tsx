import axe from 'axe-core'
import { expect, test } from 'vitest'
import { ThemeMode } from '../tokens'
import { renderScene } from './render-scene'
import { allScenes } from './scenes'

// The colour of provisional styling is there to be seen, not read.
const scenes = Object.entries(await allScenes()).filter(([name]) => !name.endsWith('Provisional'))

test.each(Object.values(ThemeMode))('Every control has a name and every text its contrast in the %s theme', async (mode) => {
  const faults: string[] = []
  for (const [name, Scene] of scenes) {
    const { unmount } = await renderScene(Scene, { mode })
    const { violations } = await axe.run({ runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'] })
    faults.push(...violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${name}, ${id}: ${html}`)))
    await unmount()
  }
  expect(faults).toEqual([])
})
