import { observer } from 'mobx-react-lite'
import { use, useEffect } from 'react'
import { WorkoutStore } from '../../../domain/workouts/stores'
import type { AiFtpWorkflow } from '../../../postride/ai-ftp/workflow'
import { UnstyledButton } from '../../kit/buttons'
import { focusVisibleRing } from '../../kit/focus'
import { InlineElementText } from '../../kit/inline-element-text'
import { kitElement } from '../../kit/kit-element'
import { Paragraph } from '../../kit/text'
import { colorPalette } from '../../kit/tokens'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import { WorkoutProfile } from '../../kit/workout-profile'
import { useService } from '../../shell/use-view-model'
import { messages } from './messages'

interface WorkoutLinkProps {
  /** The sentence around the link. `{children}` in it stands for the link with the workout's name. */
  text: string
  workoutId: number
  name: string
  plannedActivityId: string | null
  /** Called when the link has opened the workout in the player. */
  onLoad: () => void
}

/** A sentence in which the name of a workout is a link that opens it in the player. */
export const WorkoutLink = observer(({ text, workoutId, name, plannedActivityId, onLoad }: WorkoutLinkProps) => {
  const route = use(RouteHistoryContext)
  const workout = useWorkout(workoutId)
  const load = () => {
    const planned = plannedActivityId === null ? '' : `?plannedActivityId=${encodeURIComponent(plannedActivityId)}`
    route.push(`/workoutplayer/${workoutId}${planned}`)
    onLoad()
  }
  return (
    <Row type="button" onClick={load}>
      <Paragraph tag="span">
        <InlineElementText id={text} values={{ children: <Name>{workout?.name ?? name}</Name> }} />
      </Paragraph>
      {workout && <WorkoutProfile workout={workout} width={48} height={32} />}
    </Row>
  )
})

/** Link at the window's lower edge for members who would rather ride an FTP test than have their FTP detected. */
export const FtpTestLink = observer(({ orchestrator }: { orchestrator: AiFtpWorkflow }) => {
  const { ftpTest } = orchestrator
  if (!useWorkout(ftpTest?.workoutId ?? 0) || !ftpTest) return null
  const { workoutId, name, activityId } = ftpTest
  return (
    <Foot>
      <WorkoutLink
        text={messages.loadTest}
        workoutId={workoutId}
        name={name}
        plannedActivityId={activityId}
        onLoad={() => orchestrator.quit()}
      />
    </Foot>
  )
})

/** Returns the workout with this id, or null until it's loaded. */
export function useWorkout(id: number) {
  const workouts = useService(WorkoutStore)
  useEffect(() => void workouts.fetchById(id), [workouts, id])
  return workouts.getOrFetch(id)
}

const Row = kitElement(UnstyledButton)(focusVisibleRing, {
  display: 'inline-flex',
  flexWrap: 'wrap',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 12,
  maxWidth: '100%',
  background: 'none',
})

const Name = kitElement('span')(({ theme: { mode } }) => ({
  color: colorPalette[mode === 'dark' ? 'white' : 'black'],
  textDecoration: 'underline',
}))

const Foot = kitElement('div')({
  boxSizing: 'border-box',
  width: '100%',
  padding: 20,
  borderTop: `1px solid ${colorPalette.grey6}`,
  textAlign: 'center',
})
