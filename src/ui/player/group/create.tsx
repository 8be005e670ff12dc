import { observer } from 'mobx-react-lite'
import { use, useState } from 'react'
import { GroupWorkoutViewModel } from '../../../groupride/group-workout'
import { translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import { Button } from '../../kit/buttons'
import { ModalStore } from '../../kit/modal/modal-store'
import { Tooltip } from '../../kit/tooltip'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import { isPlayerPath } from '../../shell/addresses'
import { useService } from '../../shell/use-view-model'
import { AgeVerificationModal, NotOldEnoughModal } from './age'
import { GroupWorkoutCodeModal } from './code-modal'
import { messages } from './messages'

interface CreateGroupWorkoutButtonProps {
  workoutId: number | undefined
  isDisabled?: boolean
  /** Whether this workout can be ridden in a group. If not, a click explains that. */
  isSupported?: boolean
}

/**
 * Button that creates a group for a workout and shows the code with which others join. The first time, members are asked for their date of
 * birth.
 */
export const CreateGroupWorkoutButton = observer(({ workoutId, isDisabled, isSupported = true }: CreateGroupWorkoutButtonProps) => {
  const rooms = useService(GroupWorkoutViewModel)
  const members = useService(MemberService)
  const modals = useService(ModalStore)
  const route = use(RouteHistoryContext)
  const [isCreating, setCreating] = useState(false)
  const [error, setError] = useState<string>()
  const create = async () => {
    setCreating(true)
    const { roomId: code, error } = await rooms.createGroupWorkout(workoutId!)
    setCreating(false)
    setError(error)
    // If the member has started a ride meanwhile, the dialog would cover it.
    if (code && !isPlayerPath(route.location.pathname)) modals.openModal({ component: GroupWorkoutCodeModal, componentProps: { code } })
  }
  const askAge = () => {
    const onSuccess = () => {
      modals.closeModal()
      void create()
    }
    const onFailure = () => modals.openModal({ component: NotOldEnoughModal, componentProps: { onComplete: modals.closeModal } })
    modals.openModal({ component: AgeVerificationModal, componentProps: { onSuccess, onFailure } })
  }
  const start = () => {
    setError(undefined)
    if (members.loggedInMember.dobAssertion) void create()
    else askAge()
  }
  return (
    <Tooltip
      isToggleInteractive
      large
      active={error !== undefined}
      error={error !== undefined}
      isDisabled={isSupported && error === undefined}
      text={error ?? translate(messages.notSupported)}
      toggleElement={
        <Button level="large" isLoading={isCreating} disabled={isDisabled || !isSupported || !workoutId} onClick={start}>
          {translate(messages.create)}
        </Button>
      }
    />
  )
})
