import type { ComponentType } from 'react'
import { render } from 'vitest-browser-react'
import { Stage, type StageProps } from './stage'

/** Renders an example of the component gallery, or any other component, in a test. */
export const renderScene = (Scene: ComponentType, stage: Omit<StageProps, 'children'> = {}) =>
  render(
    <Stage {...stage}>
      <Scene />
    </Stage>,
    // Errors that an error boundary has caught aren't reported, as tests cause them on purpose.
    { createRootOptions: { onCaughtError() {} } },
  )
