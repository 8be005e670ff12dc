import { observer } from 'mobx-react-lite'
import { use, useEffect, useState } from 'react'
import { GroupWorkoutViewModel } from '../../groupride/group-workout'
import { translate } from '../../members/locale/catalog'
import { Button } from '../kit/buttons'
import { AlertOutlineIcon } from '../kit/icons/icons'
import { kitElement } from '../kit/kit-element'
import { ModalStore } from '../kit/modal/modal-store'
import { LoadingSpinner } from '../kit/spinner'
import { Paragraph } from '../kit/text'
import { RouteHistoryContext } from '../kit/window-frame/routes'
import { openPortError } from '../player/group/code-modal'
import { groupRidePath } from '../player/ride-address'
import { messages } from './messages'
import { NavigationHistory } from './navigation-history'
import { useService } from './use-view-model'

/** Screen that joins a group workout, and then opens it in the player. */
export const JoinGroupWorkoutScreen = observer(({ roomId }: { roomId: string }) => {
  const navigation = useService(NavigationHistory)
  const rooms = useService(GroupWorkoutViewModel)
  const modals = useService(ModalStore)
  const route = use(RouteHistoryContext)
  const { location } = route
  const [error, setError] = useState<string>()
  useEffect(() => {
    let hasLeft = false
    let closePortError = () => {}
    const join = async () => {
      const result = await rooms.joinGroupWorkout(roomId, () => !hasLeft)
      if (hasLeft) return
      // Replaces this screen in the window's history, so that going back from the player doesn't join the group again.
      if (result.type === 'success') return navigation.replace(groupRidePath(result.data, plannedRide(location.search)))
      setError(result.message)
      if (result.portError) closePortError = openPortError(modals)
    }
    setError(undefined)
    void join()
    return () => {
      hasLeft = true
      closePortError()
    }
    // `location` also changes when the member clicks the same link again. That starts another attempt to join.
  }, [roomId, rooms, modals, navigation, location])
  return (
    <Middle role={error ? 'alert' : 'status'}>
      {error ? <AlertOutlineIcon size={48} color="red" /> : <LoadingSpinner />}
      <Paragraph tag="h1" style={{ fontSize: 24, lineHeight: 1.4 }}>
        {error ?? `Joining Group Workout (${roomId})...`}
      </Paragraph>
      {error && <Button onClick={() => navigation.goBack('/career')}>{translate(messages.goBack)}</Button>}
    </Middle>
  )
})

function plannedRide(search: string) {
  const query = new URLSearchParams(search)
  const reason = query.get('recommendationReason')
  return { plannedActivityIdToAssociate: query.get('plannedActivityId'), recommendationReason: reason === null ? null : Number(reason) }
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
