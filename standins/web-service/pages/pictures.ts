import { generateActivitySvg, generateSvg, type Size } from '../../../src/domain/rides/pictures/ride-svg'
import { camelCase } from '../../../src/domain/web-records/fields'
import { rideDataOf, secondsOf } from '../../../src/domain/web-records/ride-data'
import { Answer, Refusal, type Resources } from '../resource'
import type { Row, Store } from '../store'
import { routePicture } from './maps'

/** Pictures of rides and other activities, which calendar cards load from the web site. */
export function pictureResources(store: Store): Resources {
  const existing = (member: number, id: string): Row => {
    const found = store.one('ride', member, id) ?? store.one('activity', member, id)
    if (!found?.data?.workoutDataPoints && !found?.file) throw new Refusal(404, `There is no ride or activity "${id}" with data`)
    return found
  }
  return {
    'GET app/assets/images/activities/{id}/chart.svg': ({ member, path, query }) => {
      const { width, height } = sizeOf(query.s)
      // The chart in the picture is drawn with the same height for every size and then scaled, so that its lines keep their share of the
      // picture.
      const size = { width: (chartHeight / height) * width, height: chartHeight }
      return new Answer(chart(existing(member, path.id!), size), { headers: { 'content-type': 'image/svg+xml' } })
    },
    'GET app/assets/images/activities/{id}/map.png': ({ member, path, query }) => {
      const { width, height } = sizeOf(query.s)
      const points: { lat?: number; lng?: number }[] = existing(member, path.id!).data?.workoutDataPoints ?? []
      const places = points.flatMap(({ lat, lng }) => (lat && lng ? { lat, lng } : []))
      if (!places.length) throw new Refusal(404, `"${path.id}" has no places`)
      return new Answer(routePicture(places, width, height), { headers: { 'content-type': 'image/png' } })
    },
  }
}

const chartHeight = 254

/** Draws the chart of a completed activity in the way in which the application draws it. */
function chart(done: Row, size: Size): string {
  const ride = done.file ? undefined : rideDataOf(done, camelCase)
  if (ride && done.outsideInfo !== undefined) {
    return generateSvg(ride.sparseCourseData, ride.workoutData, done.ftp, size, done.activeDuration ?? ride.workoutData.length)
  }
  const recorded = done.file ? (done.file.dataPoints as Row[]).map(ofFile) : secondsOf(done.data.workoutDataPoints, camelCase)
  return generateActivitySvg([], recorded, done.type, size)
}

const ofFile = ({ tick, watts, heartRate, speed }: Row) => ({
  ticks: tick as number,
  power: watts as number | null,
  targetPower: null,
  heartRate: heartRate as number | null,
  speed: speed as number | null,
})

/** Reads a size like "177x118". */
function sizeOf(text = '177x118') {
  const [width, height] = text.split('x').map((side) => Number.parseInt(side, 10)) as [number, number]
  if (!(width > 0 && width <= 2000 && height > 0 && height <= 2000)) throw new Refusal(400, `"${text}" is no size of a picture`)
  return { width, height }
}
