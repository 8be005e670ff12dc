import { observable } from 'mobx'
import { ServicesContext } from '../../shell/use-view-model'
import { type MappedItem, RouteMap } from './route-map'

/** Sample ride of an hour: two laps of a circular route. */
const workoutData = Array.from({ length: 3601 }, (_, ticks) => {
  const angle = (ticks / 1800) * 2 * Math.PI
  return {
    ticks,
    latitude: 52.4 + 0.05 * Math.sin(angle) + ticks / 400_000,
    longitude: 0.3 + 0.12 * Math.cos(angle) + 0.02 * Math.cos(5 * angle),
  }
})
const item: MappedItem = { workoutData, startTick: null, endTick: null, hoverTick: null }
const tile =
  "<svg xmlns='http://www.w3.org/2000/svg' width='256' height='256'><path fill='#dfe6cd' stroke='#c3cfa9' d='M0 0h256v256H0z'/></svg>"
const types = `Terrain|data:image/svg+xml,${encodeURIComponent(tile)}|© Fenland Maps;Plain|data:image/svg+xml,${encodeURIComponent(tile)}`

const services = { get: () => observable({ isOnline: true }) } as never

const Scene = (changes: Partial<MappedItem>) => (
  <ServicesContext value={services}>
    <div style={{ width: 480 }}>
      <RouteMap item={{ ...item, ...changes }} types={types} />
    </div>
  </ServicesContext>
)

export const Route = () => <Scene hoverTick={400} />

export const Selected = () => <Scene startTick={600} endTick={900} hoverTick={700} />

export const NotRead = () => <Scene workoutData={undefined} />
