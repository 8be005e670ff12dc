import { createRoot } from 'react-dom/client'
import { i18n } from '../../../members/locale/catalog'
import { type Machine, useMachine } from '../../../platform/machine'
import { readAddress } from './address'
import { sceneNamed } from './scenes'
import { Stage } from './stage'

// The component gallery has no main process. What components ask of it is written to the console instead.
useMachine({ invoke: async (...request: unknown[]) => console.info(...request) } as unknown as Machine)

const { scene, mode, locale, dir } = readAddress(location.search)
document.documentElement.dir = dir
document.documentElement.lang = locale
i18n.activate(locale)

const Scene = await sceneNamed(scene)
createRoot(document.getElementById('root') as HTMLElement).render(
  <Stage mode={mode} locale={locale}>
    {Scene ? <Scene /> : `There is no scene "${scene}".`}
  </Stage>,
)
