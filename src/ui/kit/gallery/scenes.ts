import type { ComponentType } from 'react'

type Scenes = Record<string, ComponentType>

const files = import.meta.glob<Scenes>('../../**/*.scenes.tsx')

/** Loads every scene, by names such as "buttons.Variants". */
export async function allScenes(): Promise<Scenes> {
  const loaded = await Promise.all(Object.entries(files).map(async ([path, load]) => named(path, await load())))
  return Object.assign({}, ...loaded)
}

function named(path: string, scenes: Scenes): Scenes {
  const [module = ''] = path.split('/').at(-1)?.split('.') ?? []
  return Object.fromEntries(Object.entries(scenes).map(([name, scene]) => [`${module}.${name}`, scene]))
}
