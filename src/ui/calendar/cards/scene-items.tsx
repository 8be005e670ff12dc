import { DateTime, Duration } from 'luxon'
import { type ReactNode, useState } from 'react'
import { OnlineService } from '../../../api/online'
import { fill, newContainer, ready, type Service } from '../../../core/services'
import type { ActivityRow } from '../../../db/tables/activities'
import type { PlannedActivityRow } from '../../../db/tables/planning'
import type { WorkoutRecordRow } from '../../../db/tables/rides'
import type { WorkoutRow } from '../../../db/tables/workouts'
import { Activity } from '../../../domain/activities/activity'
import { FtpTestWorkouts } from '../../../domain/ftp'
import { WorkoutRecord } from '../../../domain/rides/workout-record'
import { workoutRow } from '../../../domain/workouts/test-workouts'
import { Workout } from '../../../domain/workouts/workout'
import { ActivityMetricType, ActivityType, StressEstimateType } from '../../../enums/activity'
import { RacePriority } from '../../../enums/calendar'
import type { MemberRole } from '../../../enums/member'
import { OpenType } from '../../../enums/planning'
import { ProgressionId } from '../../../enums/progression'
import { ExternalService } from '../../../enums/services'
import { MemberRoles } from '../../../members/member'
import { MemberService } from '../../../members/member-service'
import { PlannedActivity } from '../../../planning/planned-activity'
import { plannedRow } from '../../../planning/test-planning'
import { scenePoints } from '../../kit/scene-points'
import { ServicesContext } from '../../shell/use-view-model'
import { ActivityCards } from './card-context'
import { ActivityPictures } from './pictures'

// Sample activities of a week for the component gallery and tests, without a database.

export const tuesday = DateTime.utc(2024, 3, 5)
const minutes = (count: number) => Duration.fromObject({ minutes: count })

/** Sets related objects, such as the workout of a planned activity, which otherwise come from the database. */
export const related = <T extends object>(object: T, relations: object): T =>
  Object.defineProperties(object, Object.fromEntries(Object.entries(relations).map(([name, value]) => [name, { value }])))

export const sceneWorkout = (others: Partial<WorkoutRow> = {}) =>
  new Workout(
    workoutRow(7, {
      name: 'Crow Ridge +2',
      coursePoints: scenePoints.map(({ seconds, ftpPercent }) => `${seconds},${ftpPercent}`).join(';'),
      duration: minutes(90),
      tss: 92,
      intensityFactor: 0.79,
      averageFtpPercent: 440,
      progressionId: ProgressionId.SweetSpot,
      progressionLevel: 4.5,
      ...others,
    }),
  )

export const scenePlan = (others: Partial<PlannedActivityRow> = {}, relations = {}) =>
  related(new PlannedActivity(plannedRow('plan', { date: tuesday, duration: minutes(90), stressEstimateValue: 92, ...others })), relations)

export const sceneRide = (others: Partial<WorkoutRecordRow> = {}, relations = {}) =>
  related(
    new WorkoutRecord({
      id: 'ride',
      memberId: 7,
      activityType: ActivityType.Cycling,
      dateTime: tuesday.plus({ hours: 17.5 }),
      updated: tuesday,
      duration: minutes(91),
      activeDuration: null,
      ftp: 230,
      tss: 94.6,
      kj: 1034.2,
      normalizedPower: 184,
      hasPowerData: true,
      workoutId: null,
      isOutside: false,
      outsideWorkoutName: null,
      outsideSource: null,
      outsideSpeedAvg: null,
      distance: null,
      hasPathCoordinates: false,
      groupWorkoutSessionId: null,
      imagesLastGenerated: null,
      isManualMatch: false,
      ...others,
    } as WorkoutRecordRow),
    relations,
  )

export const sceneActivity = (type: ActivityType, others: Partial<ActivityRow> = {}, relations = {}) =>
  related(
    new Activity({
      id: `activity ${type}`,
      memberId: 7,
      type,
      dateTime: tuesday.plus({ hours: 7 }),
      updated: tuesday,
      duration: minutes(45),
      externalName: null,
      externalSource: null,
      stressType: StressEstimateType.Tss,
      stressValue: 38,
      ...others,
    } as ActivityRow),
    relations,
  )

const metric = (type: ActivityMetricType, value: number) => ({ type, value })

/** One sample item of each kind. */
export const sceneItems = () => {
  const workout = sceneWorkout()
  const done = sceneRide({ workoutId: 7 }, { workout })
  return {
    planned: scenePlan({ workoutId: 7, customPlanId: 'plan', timeOfDay: Duration.fromObject({ hours: 18.5 }) }, { workout }),
    ridden: done,
    outside: sceneRide({
      isOutside: true,
      outsideWorkoutName: 'Evening Ride along the Lake',
      outsideSource: ExternalService.Wahoo,
      distance: 42.195,
      outsideSpeedAvg: 31.4,
      hasPathCoordinates: true,
    }),
    hidden: scenePlan({ workoutId: 7, customPlanId: 'plan' }, { workout, shouldShowUnrevealedAiCard: true }),
    race: scenePlan({ name: 'Lake Loop', racePriority: RacePriority.A, duration: minutes(200), stressEstimateValue: 240 }),
    open: scenePlan({ name: 'Coffee Ride', openType: OpenType.GroupRide }),
    test: scenePlan(
      { workoutId: FtpTestWorkouts.RampTest },
      { workout: sceneWorkout({ id: FtpTestWorkouts.RampTest, name: 'Ramp Test', progressionId: null, progressionLevel: null }) },
    ),
    run: sceneActivity(
      ActivityType.Running,
      { externalName: 'Morning Run', externalSource: ExternalService.Garmin },
      {
        runningActivity: {
          distance: 8.2,
          averageSpeed: 3.04,
          activeDuration: minutes(45),
          startLocation: null,
          stressEstimateType: StressEstimateType.Tss,
          stressEstimateValue: 52,
        },
      },
    ),
    swim: sceneActivity(
      ActivityType.Swimming,
      {},
      { metrics: [metric(ActivityMetricType.Distance, 1500), metric(ActivityMetricType.ActiveDuration, 1830)] },
    ),
    strength: sceneActivity(
      ActivityType.StrengthTraining,
      { externalName: 'Core and Legs' },
      { metrics: [metric(ActivityMetricType.WorkingSetsCore, 6), metric(ActivityMetricType.WorkingSetsLowerBody, 8)] },
    ),
  }
}

interface WithCardsProps {
  roles?: readonly MemberRole[]
  services?: readonly Service[]
  children?: ReactNode
}

/** Provides the services that cards need in the component gallery and tests, with a member who is online, and without files. */
export function WithCards({ roles = [], services = [], children }: WithCardsProps) {
  const [container] = useState(() => {
    const current = { id: 7, ftp: 230, isMetric: true, hasRole: (role: MemberRole) => roles.includes(role) }
    const members = {
      current,
      roles: new MemberRoles(roles),
      todaysDate: tuesday,
      today: tuesday,
      timezoneId: 'UTC',
    } as unknown as MemberService
    const online = { isOnline: true } as OnlineService
    const planned = { canDragPlannedActivityGroupItem: () => true }
    return fill(newContainer(), [
      ready(members, MemberService),
      ready(online, OnlineService),
      ready(new ActivityCards(members, { activityLevels: {} } as never, planned, online), ActivityCards),
      ready({ load: async () => null } as unknown as ActivityPictures, ActivityPictures),
      ...services,
    ])
  })
  return <ServicesContext value={container}>{children}</ServicesContext>
}
