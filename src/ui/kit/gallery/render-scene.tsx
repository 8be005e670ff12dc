import type { ComponentType } from 'react'
import { render } from 'vitest-browser-react'
import { Stage, type StageProps } from './stage'

/** Shows a scene, or any component, in a test. */
export const renderScene = (Scene: ComponentType, stage: Omit<StageProps, 'children'> = {}) =>
  render(
    <Stage {...stage}>
      <Scene />
    </Stage>,
    // What an error boundary caught was meant to fail.
    { createRootOptions: { onCaughtError() {} } },
  )
