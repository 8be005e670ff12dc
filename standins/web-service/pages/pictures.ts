import { Answer, Refusal, type Resources } from '../resource'
import type { Store } from '../store'

/** The pictures of rides that calendar cards take from the web site. There are no maps: nobody leaves the cellar. */
export function pictureResources(store: Store): Resources {
  return {
    'GET app/assets/images/activities/{id}/chart.svg': ({ member, path, query }) => {
      const ride = store.one('ride', member, path.id!)
      if (!ride?.data) throw new Refusal(404, `There is no ride "${path.id}" with data`)
      const [width, height] = (query.s ?? '177x118').split('x').map((side) => Number.parseInt(side, 10)) as [number, number]
      const points: { w: number | null }[] = ride.data.workoutDataPoints
      const highest = Math.max(1, ...points.map(({ w }) => w ?? 0))
      const columns = Array.from({ length: width + 1 }, (_, x) => {
        const power = points[Math.floor((x / (width + 1)) * points.length)]?.w ?? 0
        return `${x},${Math.round(height * (1 - power / highest))}`
      })
      const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}"><polygon fill="#da291c" points="0,${height} ${columns.join(' ')} ${width},${height}"/></svg>`
      return new Answer(svg, { headers: { 'content-type': 'image/svg+xml' } })
    },
  }
}
