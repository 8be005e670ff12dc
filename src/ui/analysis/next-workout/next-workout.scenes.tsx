import { observer } from 'mobx-react-lite'
import { FtpTestWorkouts } from '../../../domain/ftp'
import { WorkoutType } from '../../../enums/activity'
import { DayColor } from '../../../enums/coaching'
import { OpenType } from '../../../enums/planning'
import { sceneRide, sceneWorkout } from '../../calendar/details/test-details'
import { kitElement } from '../../kit/kit-element'
import { AdaptationsStatus } from '../../planning/adaptations/store'
import { type AiFtp, AiFtpWorkflowContext } from '../../postride/ai-ftp/provider'
import { offlineServices, plannedFor } from '../../shell/offline/scene-services'
import { ServicesContext } from '../../shell/use-view-model'
import { NextWorkoutCard } from './card'
import { useNextWorkout } from './provider'

/** A frame as wide as the room that a screen has in the application's smallest window. */
const Window = kitElement('div')({ width: 700, maxWidth: 'calc(100% + 48px)', margin: '0 -24px' })

const cardOf = (setting: Parameters<typeof offlineServices>[0]) => {
  const { services } = offlineServices(setting)
  return (
    <ServicesContext value={services}>
      <AiFtpWorkflowContext value={{} as AiFtp}>
        <Window>
          <TheCard />
        </Window>
      </AiFtpWorkflowContext>
    </ServicesContext>
  )
}

const TheCard = observer(() => <NextWorkoutCard next={useNextWorkout()} />)

const tomorrow = plannedFor().date.plus({ days: 1 })
const test = sceneWorkout({ id: FtpTestWorkouts.RampTest, name: 'Ramp Test', type: WorkoutType.Test })
const long = sceneWorkout({ name: 'Donaudampfschifffahrtsgesellschaftskapitänsausdauerfahrt mit Schlussanstieg' })

export const Today = () => (
  <>
    {cardOf({ days: [plannedFor()] })}
    {cardOf({ days: [plannedFor({ workoutId: test.id }, test)], isOnline: true })}
    {cardOf({ days: [plannedFor({}, long)], color: DayColor.Red, isOnline: true })}
  </>
)

export const Later = () => (
  <>
    {cardOf({ days: [plannedFor({ date: tomorrow, openType: OpenType.SoloRide, name: 'Solo Ride', originalDayOfWeek: 1 })] })}
    {cardOf({ days: [plannedFor({ date: tomorrow })], color: DayColor.Yellow, rides: [sceneRide()] })}
    {cardOf({ days: [plannedFor()], isOnline: true, status: AdaptationsStatus.AdaptationsPending })}
  </>
)

export const German = () => (
  <>
    <Today />
    <Later />
  </>
)
