import type { ComponentType } from 'react'
import { render } from 'vitest-browser-react'
import { Stage, type StageProps } from './stage'

/** Renders a scene, or any other component, in a test. */
export const renderScene = (Scene: ComponentType, stage: Omit<StageProps, 'children'> = {}) =>
  render(
    <Stage {...stage}>
      <Scene />
    </Stage>,
    // Ignores errors that an error boundary has caught, as tests cause them on purpose.
    { createRootOptions: { onCaughtError() {} } },
  )
