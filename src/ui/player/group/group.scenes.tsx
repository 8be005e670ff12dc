import { use } from 'react'
import { RideScreen } from '../test-screen'
import { groupSceneRide, TestRoom } from './test-room'

const rides = {
  running: groupSceneRide(1640),
  waiting: groupSceneRide(0),
}

interface GroupRideProps {
  /** Number of other riders. */
  riders: number
  ride?: keyof typeof rides
  width?: number
  height?: number
  isMaster?: boolean
}

const rooms = new Map<string, TestRoom>()

/** Returns the simulated group for a sample screen. It's created once, however often the sample screen is rendered. */
function roomOf({ riders, ride, width = 960, height = 640, isMaster }: GroupRideProps) {
  const key = JSON.stringify([riders, ride, width, height, isMaster])
  const room = rooms.get(key) ?? new TestRoom({ riders, isMaster, innerWidth: width, innerHeight: height })
  rooms.set(key, room)
  return room
}

function GroupRide({ ride = 'running', ...props }: GroupRideProps) {
  return <RideScreen player={use(rides[ride]).player} room={roomOf({ ...props, ride })} width={props.width} height={props.height} />
}

const large = { width: 1920, height: 1080 }

/** Each sample screen is named after the number of riders in the group, including the member. */
export const Alone = () => <GroupRide riders={0} ride="waiting" />
export const Two = () => <GroupRide riders={1} />
export const Three = () => <GroupRide riders={2} />
export const Seven = () => <GroupRide riders={6} />
export const Eleven = () => <GroupRide riders={10} />
export const AloneInLargeWindow = () => <GroupRide riders={0} ride="waiting" {...large} />
export const ThreeInLargeWindow = () => <GroupRide riders={2} {...large} />
export const SevenInLargeWindow = () => <GroupRide riders={6} {...large} />
export const ElevenInLargeWindow = () => <GroupRide riders={10} {...large} />
export const HostBeforeTheStart = () => <GroupRide riders={2} ride="waiting" />
export const GuestBeforeTheStart = () => <GroupRide riders={2} ride="waiting" isMaster={false} />
export const German = () => (
  <>
    <Alone />
    <Three />
    <Seven />
    <Eleven />
  </>
)
