import { DateTime } from 'luxon'
import { observable, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { expect, test } from 'vitest'
import { OnlineService } from '../../../api/online'
import { fill, newContainer, ready } from '../../../core/services'
import { AspectRatio, rideSvgPath } from '../../../domain/workouts/file-paths'
import { renderScene } from '../../kit/gallery/render-scene'
import { ServicesContext } from '../../shell/use-view-model'
import { ActivityPictures, placeholderPicture, showsMap, useItemPicture } from './pictures'
import { sceneRide } from './scene-items'

const log = { log() {}, logWithIndexing() {}, logWithoutIndexing() {} } as any
const drawn = new Map([[rideSvgPath('here', AspectRatio.Normal), '<svg/>']])
const files = { read: async (path: string) => drawn.get(path) ?? Promise.reject(new Error('No such file')) }

test('a chart is read from the disk if it exists; all other pictures come from the web service, which may have none', async () => {
  const pictures = new ActivityPictures(files, { getImageVersion: async () => '1.0' }, { webUrl: 'https://web' }, log)
  const updated = DateTime.utc(2024, 3, 5)
  const imagesLastGenerated = DateTime.utc(2024, 3, 5)
  const load = async (id: string, isMap: boolean, hasImages = true) =>
    (await pictures.load({ id, updated, imagesLastGenerated: hasImages ? imagesLastGenerated : null }, isMap, AspectRatio.Normal))?.src
  expect(await load('here', false)).toBe('data:image/svg+xml,%3Csvg%2F%3E')
  expect(await load('here', true)).toMatch('https://web/app/assets/images/activities/here/map.png?s=177x118')
  expect(await load('there', false)).toMatch('https://web/app/assets/images/activities/there/chart.svg?s=177x118')
  expect(await load('there', false, false)).toBeUndefined()
})

test('a route is shown in place of a chart, except for workouts where the member sees both', () => {
  const outside = { isOutside: true, hasPathCoordinates: true }
  const rides = [{}, outside, { ...outside, workoutId: 7 }, { ...outside, hasPathCoordinates: false }].map((row) => sceneRide(row))
  expect(rides.map((ride) => showsMap(ride, false))).toEqual([false, true, true, false])
  expect(rides.map((ride) => showsMap(ride, true))).toEqual([false, true, false, false])
})

test("a picture that couldn't be loaded is loaded when the network is back", async () => {
  const online = observable({ isOnline: false })
  const load = async () => (online.isOnline ? { src: 'data:,chart', isMap: false } : null)
  const services = fill(newContainer(), [ready({ load } as never, ActivityPictures), ready(online as never, OnlineService)])
  const ride = sceneRide()
  const Shown = observer(() => (
    <img alt="" data-testid="ride" src={useItemPicture({ workoutRecord: ride }, AspectRatio.Normal).picture?.src} />
  ))
  const { getByTestId } = await renderScene(() => (
    <ServicesContext value={services}>
      <Shown />
    </ServicesContext>
  ))
  await expect.element(getByTestId('ride')).toHaveAttribute('src', placeholderPicture(false).src)
  runInAction(() => (online.isOnline = true))
  await expect.element(getByTestId('ride')).toHaveAttribute('src', 'data:,chart')
})
