/*
 * Renders AdminPage with test services and checks that a failing section leaves others usable and
 * that an employee without the admin role sees nothing. The open helper prepares the services for
 * the given roles, and the tests then look at the screen, the log of setting changes and the
 * number of room connections.
 */
import { expect, test } from 'vitest'
import { one } from '../../../core/services'
import { MemberRole } from '../../../enums/member'
import { RoomListStore } from '../../../groupride/room-list'
import { type Machine, useMachine } from '../../../platform/machine'
import { renderScene } from '../../kit/gallery/render-scene'
import { AppUpdateService } from '../../shell/updates'
import { standIn } from '../devices/test-devices'
import { testSettings, WithSettings } from '../test-settings'
import { AdminPage } from './page'

useMachine({ invoke: async () => [{ id: 1, name: 'sync' }] } as unknown as Machine)

async function open(roles: MemberRole[]) {
  let connections = 0
  // Takes the place of RoomListStore; start counts its calls instead of connecting.
  class Rooms {
    totalRooms = 2
    totalAthletes = 5
    start = () => void connections++
    dispose() {}
  }
  const given = testSettings({ roles })
  given.services.push(standIn(AppUpdateService, {}), one(Rooms, [], RoomListStore as never))
  const screen = await renderScene(() => (
    <WithSettings given={given}>
      <AdminPage />
    </WithSettings>
  ))
  // connections is a function, because a plain number would be fixed at the moment of return.
  return { screen, log: given.log, connections: () => connections }
}

test('A section that fails shows an error in its place, and the others work', async () => {
  const { screen, log, connections } = await open([MemberRole.Admin])
  // This section can't be rendered, because the test provides no `OnlineService`.
  const failing = screen.getByRole('heading', { name: 'Enable Server Unavailable Debug' }).element().parentElement!
  await expect.element(failing).toHaveTextContent(/OnlineService/)
  await screen.getByRole('combobox', { name: 'Post-ride workout classification' }).selectOptions('Pass')
  // Pass is stored as 0, which shows that 0 isn't mistaken for no choice.
  expect(log).toEqual([{ overrideClassification: 0 }])
  await expect.element(screen.getByText('2 Room(s) 5 Athlete(s)')).toBeVisible()
  expect(connections()).toBe(1)
})

test("Members who aren't administrators see no tools", async () => {
  const { screen, connections } = await open([MemberRole.Employee])
  expect(screen.container.textContent).toBe('')
  // No call of start means that the tools aren't merely hidden.
  expect(connections()).toBe(0)
})
