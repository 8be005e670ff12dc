import { ProcessingView } from './overlay'
import { AfterRide } from './test-window'

export const Analyzing = () => (
  <AfterRide>
    <ProcessingView />
  </AfterRide>
)

export const CompletedInGroup = () => (
  <AfterRide>
    <ProcessingView isDone />
  </AfterRide>
)

export const InStrip = () => (
  <AfterRide width={1920} height={150}>
    <ProcessingView />
  </AfterRide>
)
