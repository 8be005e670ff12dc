/*
 * Draws the rooms of a list store as a table, with the totals of rooms and athletes above it. The
 * store is started when the component mounts and disposed when it unmounts, so its work is tied to
 * the table being on screen. Each row observes its own room and decides whether it can be joined.
 * Joining goes through a confirmation dialog, which then moves on to the route of the room. Names
 * of members and workouts become external links, whose addresses come from the link provider in
 * the service container.
 */
import { Duration } from 'luxon'
import { observer } from 'mobx-react-lite'
import { type ReactNode, use, useEffect, useState } from 'react'
import { DesktopLinkProvider } from '../../../api/links'
import { formatDuration } from '../../../domain/helpers/dates'
import { trainingZoneNames } from '../../../domain/progression/zones'
import { type OpenRoom, RoomListStore } from '../../../groupride/room-list'
import { Button } from '../../kit/buttons'
import { kitElement } from '../../kit/kit-element'
import { ExternalLink } from '../../kit/links'
import { modalStore } from '../../kit/modal/modal-store'
import { ScrollBox } from '../../kit/scroll-box'
import { PlainTable } from '../../kit/table/plain-table'
import { Heading } from '../../kit/text'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import { useServices } from '../../shell/use-view-model'

/** Lists all group workouts that are going on, each with a button to join it. */
export const GroupWorkoutRooms = observer(() => {
  const services = useServices()
  // Kept in state so that the start and the dispose in the effect below reach the same instance
  // that is drawn.
  const [list] = useState(() => services.get(RoomListStore))
  useEffect(() => {
    list.start()
    return () => list.dispose()
  }, [list])
  return (
    <>
      <Heading level={4} tag="p">
        {list.totalRooms} Room(s) {list.totalAthletes} Athlete(s)
      </Heading>
      {list.gfRooms && (
        <ScrollBox level="secondary" style={{ height: 300 }}>
          <Rooms aria-label="Group Workouts">
            <thead>
              <tr>
                {['Room', 'Workout', 'Status'].map((group) => (
                  <th key={group} scope="colgroup" colSpan={3}>
                    {group}
                  </th>
                ))}
              </tr>
              <tr>
                {columns.map((name, at) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: two have the same name.
                  <th key={at} scope="col">
                    {name}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody>
              {list.gfRooms.map((room) => (
                <RoomRow key={room.name} room={room} />
              ))}
            </tbody>
          </Rooms>
        </ScrollBox>
      )}
    </>
  )
})

/**
 * The order must match the cells of `RoomRow`. Each heading in the row above spans three of these:
 * Room covers Actions to Creator, Workout covers the second Name to Progression, and Status covers
 * the rest. A new column therefore also needs a different `colSpan`.
 */
const columns = ['Actions', 'Name', 'Creator', 'Name', 'Duration', 'Progression', 'Time', 'Athletes', 'Participants']

const RoomRow = observer(({ room }: { room: OpenRoom }) => {
  const route = use(RouteHistoryContext)
  // Much of a room can be absent. A creator without a username is shown by member id, and a
  // workout that isn't loaded by its own id; without these ids the cell says N/A. Usernames of
  // athletes serve as React keys, so they have to be unique within a room.
  const { name, athleteCount, maxAthletes, athletes, ownerMemberId, ownerUsername, status, workout, workoutId } = room
  const ask = () =>
    modalStore.openModal({
      basicModalProps: {
        title: 'Join Group Workout',
        text: `Are you sure you want to join "${name}"?`,
        primaryButton: {
          content: 'Join',
          // The dialog lives in a shared store, so it's closed explicitly before the route
          // changes. Encoding keeps the name within one segment of the path: "Ride 1/2" becomes
          // "Ride%201%2F2".
          onClick: () => {
            modalStore.closeModal()
            route.push(`/join-group-workout/${encodeURIComponent(name)}`)
          },
        },
        secondaryButton: { content: 'Cancel', onClick: modalStore.closeModal },
      },
    })
  // A room without a loaded workout can't be joined. Without a maximum the limit is infinite, so 8
  // athletes still leave room, whereas 8 of 8 gives 8 < 8 and hides the button.
  const canJoin = workout !== undefined && athleteCount < (maxAthletes ?? Number.POSITIVE_INFINITY)
  return (
    <tr>
      <td>
        {canJoin && (
          <Button level="small" onClick={ask}>
            Join
          </Button>
        )}
      </td>
      <td>{name}</td>
      <td>{ownerUsername ? <Career username={ownerUsername} /> : (ownerMemberId ?? 'N/A')}</td>
      <td>{workoutId === undefined ? 'N/A' : <WorkoutLink id={workoutId}>{workout?.name ?? workoutId}</WorkoutLink>}</td>
      <td>{workout && formatDuration(workout.duration)}</td>
      <td>{workout?.progressionId != null && trainingZoneNames(workout.progressionId)}</td>
      <td>{formatDuration(Duration.fromObject({ seconds: status?.nextTick ?? 0 }))}</td>
      <td style={{ whiteSpace: 'nowrap' }}>
        {athleteCount} of {maxAthletes ?? 'unlimited'}
      </td>
      <td>
        {athletes.map((username) => (
          <div key={username}>
            <Career username={username} />
          </div>
        ))}
      </td>
    </tr>
  )
})

const Career = ({ username }: { username: string }) => (
  <ExternalLink href={useLinks().careerUrl(username)} level="small" underline>
    {username}
  </ExternalLink>
)

const WorkoutLink = ({ id, children }: { id: number; children: ReactNode }) => (
  <ExternalLink href={useLinks().workoutUrl(id)} level="small" underline>
    {children}
  </ExternalLink>
)

/**
 * Calls a hook, so it may only be used while a component renders, not in an event handler.
 */
const useLinks = () => useServices().get(DesktopLinkProvider)

/** Table of group workouts. It fits into the smallest window, as long names wrap to two lines. */
const Rooms = kitElement(PlainTable)({ '& th, & td': { paddingInline: 8 } })
