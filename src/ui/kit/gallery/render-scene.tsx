import type { ComponentType } from 'react'
import { expect } from 'vitest'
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

/** Waits until charts have drawn their curves, which they do once the browser has told them their width. */
export const chartsAreDrawn = (within: Element) => expect.poll(() => within.querySelector('svg > clipPath')).not.toBeNull()
