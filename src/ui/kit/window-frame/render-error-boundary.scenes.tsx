import { useState } from 'react'
import { Button } from '../buttons'
import { RenderErrorBoundary } from './render-error-boundary'

const Failing = () => {
  throw new Error('This scene fails on purpose')
}

export const Failed = () => {
  const [fails, setFails] = useState(true)
  return (
    <RenderErrorBoundary tag="Gallery" withoutIndexing actionText="Close" onDismissError={() => setFails(false)}>
      {fails ? <Failing /> : <Button onClick={() => setFails(true)}>Fail again</Button>}
    </RenderErrorBoundary>
  )
}
