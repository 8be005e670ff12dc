import type { ComponentType } from 'react'

type Scenes = Record<string, ComponentType>

const modules = import.meta.glob<Scenes>('../../**/*.scenes.tsx')

/** By the name of the module that each file shows. */
const files = Object.fromEntries(Object.entries(modules).map(([path, load]) => [path.split('/').at(-1)?.replace('.scenes.tsx', ''), load]))

/** Loads every scene, by names such as "buttons.Variants". */
export async function allScenes(): Promise<Scenes> {
  const loaded = await Promise.all(
    Object.entries(files).map(async ([file, load]) =>
      Object.entries(await load()).map(([name, scene]) => [`${file}.${name}`, scene] as const),
    ),
  )
  return Object.fromEntries(loaded.flat())
}

export async function sceneNamed(name: string): Promise<ComponentType | undefined> {
  const [file = '', scene = ''] = name.split('.')
  return (await files[file]?.())?.[scene]
}
