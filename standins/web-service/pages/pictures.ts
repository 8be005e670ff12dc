import { Answer, Refusal, type Resources } from '../resource'
import type { Store } from '../store'
import { routePicture } from './maps'

interface Point {
  w?: number | null
  h?: number | null
  lat?: number
  lng?: number
}

/** The pictures of rides and activities that calendar cards take from the web site. */
export function pictureResources(store: Store): Resources {
  const pointsOf = (member: number, id: string): Point[] => {
    const found = store.one('ride', member, id) ?? store.one('activity', member, id)
    const points: Point[] | undefined =
      found?.data?.workoutDataPoints ?? found?.file?.dataPoints.map(({ heartRate }: any) => ({ h: heartRate }))
    if (!points) throw new Refusal(404, `There is no ride or activity "${id}" with data`)
    return points
  }
  return {
    'GET app/assets/images/activities/{id}/chart.svg': ({ member, path, query }) => {
      const { width, height } = sizeOf(query.s)
      // Who has no power meter sees their heart rate.
      const values = pointsOf(member, path.id!).map(({ w, h }) => w ?? h ?? 0)
      const highest = Math.max(1, ...values)
      const columns = Array.from({ length: width + 1 }, (_, x) => {
        const value = values[Math.floor((x / (width + 1)) * values.length)] ?? 0
        return `${x},${Math.round(height * (1 - value / highest))}`
      })
      const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}"><polygon fill="#da291c" points="0,${height} ${columns.join(' ')} ${width},${height}"/></svg>`
      return new Answer(svg, { headers: { 'content-type': 'image/svg+xml' } })
    },
    'GET app/assets/images/activities/{id}/map.png': ({ member, path, query }) => {
      const { width, height } = sizeOf(query.s)
      const places = pointsOf(member, path.id!).flatMap(({ lat, lng }) => (lat && lng ? { lat, lng } : []))
      if (!places.length) throw new Refusal(404, `"${path.id}" has no places`)
      return new Answer(routePicture(places, width, height), { headers: { 'content-type': 'image/png' } })
    },
  }
}

/** From a text like "177x118". */
function sizeOf(text = '177x118') {
  const [width, height] = text.split('x').map((side) => Number.parseInt(side, 10)) as [number, number]
  if (!(width > 0 && width <= 2000 && height > 0 && height <= 2000)) throw new Refusal(400, `"${text}" is no size of a picture`)
  return { width, height }
}
