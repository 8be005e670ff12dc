import type { FileSystem } from '../../../core/files/file-system'
import type { ActivityType } from '../../../enums/activity'
import { AspectRatio, rideSvgPath } from '../../workouts/file-paths'
import type { CoursePoint } from '../../workouts/workout-text'
import type { RideData } from '../file/ride-file'
import type { RideSecond } from '../file/ride-lines'
import type { WorkoutRecord } from '../workout-record'
import { generateActivitySvg, generateSvg, type Size } from './ride-svg'

const sizes: readonly (readonly [AspectRatio, Size])[] = [
  [AspectRatio.WideScreen, { width: 448, height: 192 }],
  [AspectRatio.Normal, { width: 381, height: 254 }],
]

/** `wait` interrupts the drawing of pictures, so that other work of the process can run. */
interface Scheduler {
  wait(): Promise<unknown>
}

/** Draws small pictures of rides, which the calendar and lists of rides show. */
export class RideImages {
  constructor(private readonly files: Pick<FileSystem, 'write'>) {}

  /** Draws the pictures of a ride that was recorded by this application. */
  generateChartImages(
    ride: Pick<WorkoutRecord, 'id' | 'ftp' | 'activeDuration'>,
    data: Pick<RideData, 'sparseCourseData' | 'workoutData'>,
    scheduler?: Scheduler,
  ) {
    const duration = ride.activeDuration?.as('seconds')
    return this.#write(ride.id, (size) => generateSvg(data.sparseCourseData, data.workoutData, ride.ftp, size, duration), scheduler)
  }

  /** Draws the pictures of an activity that was imported from another service. */
  writeActivityChartImages(
    id: string,
    points: readonly CoursePoint[],
    samples: readonly RideSecond[],
    type: ActivityType,
    scheduler?: Scheduler,
  ) {
    return this.#write(id, (size) => generateActivitySvg(points, samples, type, size), scheduler)
  }

  async #write(id: string, draw: (size: Size) => string, scheduler?: Scheduler) {
    for (const [aspectRatio, size] of sizes) {
      await scheduler?.wait()
      await this.files.write(rideSvgPath(id, aspectRatio), draw(size))
    }
  }
}

const shownSizes = { [AspectRatio.Normal]: '177x118', [AspectRatio.WideScreen]: '448x192' }

/**
 * Web address of an activity's picture. `updated` and `version` are part of it, so that browsers don't show an older picture from their
 * cache.
 */
export function activityImageUrl(
  kind: 'map' | 'chart',
  activity: { id?: string | null; updated: string },
  webAddress: string,
  aspectRatio = AspectRatio.Normal,
  version = '',
): string | null {
  if (!activity.id) return null
  const file = `${kind}.${kind === 'map' ? 'png' : 'svg'}`
  const key = hashOf(`${activity.updated}_v${version || '1.0'}`)
  return `${webAddress}/app/assets/images/activities/${activity.id}/${file}?s=${shownSizes[aspectRatio]}&z=${key}`
}

function hashOf(text: string): string {
  let hash = 5381
  for (let at = 0; at < text.length; at++) hash = (hash * 33 + text.charCodeAt(at)) >>> 0
  return hash.toString(16).padStart(8, '0')
}
