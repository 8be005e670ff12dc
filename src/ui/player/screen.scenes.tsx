import { use } from 'react'
import { MemberRole } from '../../enums/member'
import { RecommendationReason } from '../../enums/planning'
import { ProgressionId, WorkoutTypeCategory } from '../../enums/progression'
import { sceneRide } from './scene-ride'
import { RideScreen } from './test-screen'

const rides = {
  waiting: sceneRide(0, {
    roles: [MemberRole.AiSimulation],
    recommendationReason: RecommendationReason.BestMatch,
    progressionId: ProgressionId.Threshold,
    progressionLevel: 4.3,
    profileId: WorkoutTypeCategory.OverUnders,
  }),
  running: sceneRide(1640),
  paused: sceneRide(2700).then((ride) => {
    ride.player.pause()
    return ride
  }),
  strip: sceneRide(1640).then((ride) => {
    ride.player.toggleMinimalMode()
    return ride
  }),
  noPower: sceneRide(0).then((ride) => {
    ride.player.displayNoPowerWarning()
    return ride
  }),
}

const Ride = ({ name, ...props }: { name: keyof typeof rides; width?: number; height?: number; devices?: [] }) => (
  <RideScreen player={use(rides[name]).player} {...props} />
)

export const Running = () => <Ride name="running" />
export const RunningInLargeWindow = () => <Ride name="running" width={1920} height={1080} />
export const BeforeTheStart = () => <Ride name="waiting" />
export const PausedInCooldown = () => <Ride name="paused" />
export const Strip = () => <Ride name="strip" width={1920} height={150} />
export const WithoutPower = () => <Ride name="noPower" devices={[]} />
export const German = () => <Ride name="paused" />
