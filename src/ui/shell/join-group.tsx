import { observer } from 'mobx-react-lite'
import { use, useEffect, useState } from 'react'
import { translate } from '../../members/locale/catalog'
import { Button } from '../kit/buttons'
import { AlertOutlineIcon } from '../kit/icons/icons'
import { kitElement } from '../kit/kit-element'
import { LoadingSpinner } from '../kit/spinner'
import { Paragraph } from '../kit/text'
import { RouteHistoryContext } from '../kit/window-frame/routes'
import { messages } from './messages'
import { NavigationHistory } from './navigation-history'
import { useService } from './use-view-model'

export type JoinResult = { type: 'success'; data: object } | { type: 'error'; message: string }

/** Brings the member into a room in which others ride the same workout. */
export interface GroupRooms {
  joinGroupWorkout(roomId: string): Promise<JoinResult>
}

const noRooms: GroupRooms = {
  joinGroupWorkout: async () => ({ type: 'error', message: translate(messages.noGroupWorkouts) }),
}

interface JoinGroupWorkoutScreenProps {
  roomId: string
  /** Without them it says that nobody can ride together here yet. */
  rooms?: GroupRooms
}

/** Joins a room, and gives way to its ride. */
export const JoinGroupWorkoutScreen = observer(({ roomId, rooms = noRooms }: JoinGroupWorkoutScreenProps) => {
  const navigation = useService(NavigationHistory)
  const route = use(RouteHistoryContext)
  const { search } = route.location
  const [error, setError] = useState<string>()
  useEffect(() => {
    let hasLeft = false
    const join = async () => {
      const result = await rooms.joinGroupWorkout(roomId)
      if (hasLeft) return
      if (result.type === 'success') route.replace(`/workoutplayer/${encodeURIComponent(groupRide(result.data, search))}`)
      else setError(result.message)
    }
    setError(undefined)
    join().catch((reason: Error) => hasLeft || setError(reason.message))
    return () => void (hasLeft = true)
  }, [roomId, rooms, route, search])
  return (
    <Middle role={error ? 'alert' : 'status'}>
      {error ? <AlertOutlineIcon size={48} color="red" /> : <LoadingSpinner />}
      <Paragraph style={{ fontSize: 24, lineHeight: 1.4 }}>{error ?? `Joining Group Workout (${roomId})...`}</Paragraph>
      {error && <Button onClick={() => navigation.goBack('/career')}>{translate(messages.goBack)}</Button>}
    </Middle>
  )
})

function groupRide(room: object, search: string): string {
  const query = new URLSearchParams(search)
  const reason = query.get('recommendationReason')
  const planned = { plannedActivityIdToAssociate: query.get('plannedActivityId'), recommendationReason: reason && Number(reason) }
  return `group:${JSON.stringify({ ...room, ...planned })}`
}

const Middle = kitElement('div')({
  flex: 1,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 24,
  padding: 24,
  overflowWrap: 'anywhere',
  textAlign: 'center',
})
