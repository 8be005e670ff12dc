import { type FormEvent, useState } from 'react'
import { translate } from '../../../src/members/locale/catalog'
import { Button } from '../../../src/ui/kit/buttons'
import { useCopied } from '../../../src/ui/kit/copied'
import { TextInput } from '../../../src/ui/kit/fields/text-input'
import { BasicModalContent } from '../../../src/ui/kit/modal/modal-content'
import { modalStore } from '../../../src/ui/kit/modal/modal-store'
import { Heading } from '../../../src/ui/kit/text'
import { messages as navigation } from '../../../src/ui/shell/navigation/messages'
import type { Training } from '../pages/training'
import { loadWorkout } from './bridge'
import { Screen, Section, WorkButton } from './screen'
import { ask } from './service'
import type { Page } from './visit'
import { askWorkouts, WorkoutCards } from './workouts'

/** Id of the only FTP test that can be ridden in a group: in other tests, riders would finish at different times. */
const rampTest = 385142

/** The page that lists the rooms in which members ride together. */
export const groupWorkoutsPage: Page = async () => {
  const workouts = (await askWorkouts()).filter(({ workoutId, isTest }) => workoutId === rampTest || !isTest)
  return (
    <Screen title={translate(navigation.groupWorkouts)} controls={<JoinForm />}>
      <Section title="Ride With Friends">
        <WorkoutCards
          workouts={workouts}
          footer={(workout) => (
            <WorkButton level="small" variant="secondary" work={() => createRoom(workout)}>
              Create
            </WorkButton>
          )}
        />
      </Section>
    </Screen>
  )
}

function JoinForm() {
  const [code, setCode] = useState('')
  const join = (event: FormEvent) => {
    event.preventDefault()
    joinRoom(code.trim())
  }
  return (
    <form onSubmit={join} style={{ display: 'flex', gap: 8 }}>
      <div style={{ width: 240 }}>
        <TextInput
          placeholder="Code"
          aria-label="Code of a group workout"
          autoComplete="off"
          required
          value={code}
          onChange={({ target }) => setCode(target.value)}
        />
      </div>
      <Button type="submit">Join</Button>
    </form>
  )
}

function joinRoom(groupId: string) {
  modalStore.closeModal()
  loadWorkout({ groupId })
}

async function createRoom({ workoutId, name }: Training) {
  const { id: code } = await ask<{ id: string }>('v1/groupworkouts', 'PUT', { workoutId })
  modalStore.openModal({ component: NewRoom, componentProps: { name, code } })
}

const NewRoom = ({ name, code }: { name: string; code: string }) => {
  const { isCopied, copy } = useCopied(code)
  return (
    <BasicModalContent
      title={name}
      text="Whoever has this code can ride along:"
      primaryButton={{ content: 'Continue to Workout', onClick: () => joinRoom(code) }}
      secondaryButton={{ content: isCopied ? 'Copied' : 'Copy Code', onClick: () => void copy() }}
    >
      <Heading level={2} tag="p" style={{ marginTop: 24, userSelect: 'text' }}>
        {code}
      </Heading>
    </BasicModalContent>
  )
}
