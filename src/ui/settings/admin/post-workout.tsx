/*
 * Looks up one recorded ride by its id and opens the screens after a ride with its data. The field
 * starts with the id of the first ride that the query returns. The Find button loads the typed
 * ride along with its activity and workout, and turns the row into the plain data that the flow's
 * provider takes. Until a ride with a name is found, a disabled button stands in the place of the
 * real one. The real one must be rendered inside the provider, as it takes the flow from there.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import type { CyclingActivity } from '../../../domain/activities/activity'
import { MemberService } from '../../../members/member-service'
import { AppDbContext } from '../../../planning/context'
import type { FinishedRide } from '../../../postride/flow'
import { Button } from '../../kit/buttons'
import { TextInput } from '../../kit/fields/text-input'
import { InformationIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { Paragraph } from '../../kit/text'
import { Tooltip } from '../../kit/tooltip'
import { PostWorkoutFlowOverlay } from '../../postride/overlay'
import { PostWorkoutFlowProvider, usePostWorkoutFlow } from '../../postride/provider'
import { useService } from '../../shell/use-view-model'
import { Buttons } from './dev-tools'

interface Found {
  ride: FinishedRide
  /** Name of the ride; null if it has none. */
  name: string | null
  /**
   * Day in the member's time zone, such as 2024-05-31; empty if the ride has no activity.
   */
  date: string
}

/** Lets administrators preview the survey and the other screens after a ride, for any recorded ride. Nothing is stored. */
export const PostWorkoutTools = observer(() => {
  const { cyclingActivities } = useService(AppDbContext)
  const { timezoneId } = useService(MemberService)
  const [id, setId] = useState('')
  const [found, setFound] = useState<Found>()
  // The query may finish late. `isGone` keeps it from setting state after unmounting, and `typed
  // || first.id` keeps what was typed in the meantime.
  useEffect(() => {
    let isGone = false
    void cyclingActivities
      .query()
      .firstOrDefaultAsync()
      .then((first) => !isGone && first?.workoutId && setId((typed) => typed || first.id))
    return () => void (isGone = true)
  }, [cyclingActivities])
  const find = async () => {
    const ride = await cyclingActivities
      .include('activity', 'workout')
      .where((row) => row.id.is(id.trim()))
      .firstOrDefaultAsync()
    // A missing ride, or one without a workout, leaves `found` as it was, so a ride found earlier
    // stays on display.
    if (ride?.workoutId) setFound(foundIn(ride, timezoneId))
  }
  return (
    <>
      <Search>
        <TextInput
          id="workout-record-guid"
          label="Workout Record GUID"
          placeholder="00000000-0000-0000-0000-000000000000"
          value={id}
          onChange={({ target }) => setId(target.value)}
        />
        <Button variant="secondary" onClick={() => void find()}>
          Find
        </Button>
        <Tooltip
          toggleElement={<InformationIcon size={16} />}
          ariaLabel="About the workout record GUID"
          text="Find a workoutrecord GUID to open the post workout flow with the data from that workout and record."
          placement="top"
        />
      </Search>
      {found?.name && (
        <Paragraph role="status">
          Found {found.name} completed on {found.date}
        </Paragraph>
      )}
      {found?.name ? (
        // A new `key` remounts the provider for each ride, because it keeps the FTP that its first ride was based on.
        <PostWorkoutFlowProvider key={found.ride.rideGuid} ride={found.ride}>
          <PostWorkoutFlowOverlay />
          <Start />
        </PostWorkoutFlowProvider>
      ) : (
        <Buttons>
          <Button disabled>{open}</Button>
        </Buttons>
      )}
    </>
  )
})

const open = 'Open Post Workout Flow'

const Start = () => {
  const flow = usePostWorkoutFlow()
  return (
    <Buttons>
      <Button onClick={() => void flow.initPostWorkoutFlow()}>{open}</Button>
    </Buttons>
  )
}

/**
 * The name comes from the activity, else from the ride. `||` also passes over empty names, so a
 * ride without a usable one gets null and the page offers no flow for it. The date depends on the
 * zone: a ride at 23:30 UTC belongs to the next day in a zone two hours ahead.
 */
function foundIn(found: CyclingActivity, zone: string): Found {
  const { id, workoutId, workout, activity, ftp } = found
  const progressionId = workout?.progressionId ?? null
  return {
    ride: { rideGuid: id, workoutId, progressionId, ftp, originalFtp: ftp, isIntroRide: false, isGroupWorkout: false },
    name: activity?.externalName || found.name || null,
    date: activity?.dateTime.setZone(zone).toISODate() ?? '',
  }
}

const Search = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 12, '& > div:first-of-type': { maxWidth: 500 } })
