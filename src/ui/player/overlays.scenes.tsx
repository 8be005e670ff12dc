import { type ReactNode, use } from 'react'
import { WindowDisplayMode } from '../../enums/windows'
import { kitElement } from '../kit/kit-element'
import { ServicesContext } from '../shell/use-view-model'
import { WorkoutPlayerChart } from './chart'
import { IntervalStats } from './interval-stats'
import { IntervalSummaryOverlay } from './interval-summary'
import { sceneRide } from './scene-ride'
import { WorkoutTextOverlay } from './workout-text'

const longText =
  'These next eight minutes are at your threshold. Keep your shoulders loose, breathe from your belly, and let the cadence come up to 95 before the power does. If it gets too hard, turn the intensity down by 3 %.'

const rides = {
  text: sceneRide(700).then((ride) => {
    ride.player.textController.showNonInstructionalText(longText)
    return ride
  }),
  countdown: sceneRide(0).then((ride) => {
    ride.player.countdown.startCountdown()
    ride.time.pass(1000)
    return ride
  }),
  interval: sceneRide(1070),
  minimal: sceneRide(1070).then((ride) => {
    ride.player.toggleMinimalMode(WindowDisplayMode.Minimal)
    return ride
  }),
  rampTest: sceneRide(200, { workoutId: 385142, ride: { course: { isRampTest: true } } }),
}

/** Stub of the member's settings, by which all panels with figures are open. */
const services = { get: () => ({ value: () => ({ showIntervalStats: true }), addOrUpdate() {} }) } as any

const Frame = kitElement('div')({ position: 'relative', margin: -24, marginBottom: 40, overflow: 'hidden' })

function Overlaid({ ride, width, height, children }: { ride: keyof typeof rides; width: number; height: number; children: ReactNode }) {
  return (
    <ServicesContext value={services}>
      <Frame style={{ width, height }}>
        <WorkoutPlayerChart controller={use(rides[ride]).player} width={width} height={height} largeFont />
        {children}
      </Frame>
    </ServicesContext>
  )
}

const sizes = { small: { width: 960, height: 280 }, large: { width: 1920, height: 500 }, strip: { width: 251, height: 94 } }

export const Texts = () => (
  <>
    <Overlaid ride="text" {...sizes.small}>
      <WorkoutTextOverlay controller={use(rides.text).player} />
    </Overlaid>
    <Overlaid ride="countdown" {...sizes.small}>
      <WorkoutTextOverlay controller={use(rides.countdown).player} />
    </Overlaid>
  </>
)

export const LargeText = () => (
  <Overlaid ride="text" {...sizes.large}>
    <WorkoutTextOverlay controller={use(rides.text).player} />
  </Overlaid>
)

/** Shows how the last interval was ridden. The simulated ride goes on to the end of an interval once this is rendered. */
function Summary({ ride }: { ride: 'interval' | 'minimal' }) {
  const { player, rideOn } = use(rides[ride])
  return (
    <div ref={(element) => void (element && setTimeout(() => rideOn(15)))}>
      <IntervalSummaryOverlay controller={player} />
    </div>
  )
}

export const Summaries = () => (
  <>
    <Overlaid ride="interval" {...sizes.small}>
      <Summary ride="interval" />
    </Overlaid>
    <Overlaid ride="minimal" {...sizes.strip}>
      <Summary ride="minimal" />
    </Overlaid>
  </>
)

export const Statistics = () => (
  <>
    <ServicesContext value={services}>
      <div style={{ width: 960, margin: '-24px -24px 40px' }}>
        <IntervalStats controller={use(rides.rampTest).player} layout="default" />
        <WorkoutPlayerChart controller={use(rides.rampTest).player} {...sizes.small} largeFont />
      </div>
    </ServicesContext>
    <Overlaid ride="minimal" {...sizes.strip}>
      <IntervalStats controller={use(rides.minimal).player} layout="minimal" />
    </Overlaid>
  </>
)

/** Shows the narrowest layout in German, the language with the longest texts. */
export const German = () => (
  <>
    <Overlaid ride="minimal" {...sizes.strip}>
      <Summary ride="minimal" />
    </Overlaid>
    <Overlaid ride="minimal" {...sizes.strip}>
      <IntervalStats controller={use(rides.minimal).player} layout="minimal" />
    </Overlaid>
  </>
)
