import type { ComponentType } from 'react'

type Scenes = Record<string, ComponentType>

const files = import.meta.glob<Scenes>('../../**/*.scenes.tsx')

/** Loads all examples of the component gallery by names such as "buttons.Variants". */
export async function allScenes(): Promise<Scenes> {
  const loaded = await Promise.all(Object.entries(files).map(async ([path, load]) => named(moduleOf(path), await load())))
  return Object.assign({}, ...loaded)
}

export async function sceneNamed(name: string): Promise<ComponentType | undefined> {
  const [module, scene = ''] = name.split('.')
  const load = Object.entries(files).find(([path]) => moduleOf(path) === module)?.[1]
  return (await load?.())?.[scene]
}

const moduleOf = (path: string) => path.split('/').at(-1)?.split('.')[0]

const named = (module: string | undefined, scenes: Scenes): Scenes =>
  Object.fromEntries(Object.entries(scenes).map(([name, scene]) => [`${module}.${name}`, scene]))
