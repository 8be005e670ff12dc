import type { DateTime } from 'luxon'
import { useEffect, useMemo, useState } from 'react'
import type { DesktopLinkProvider } from '../../../api/links'
import { OnlineService } from '../../../api/online'
import type { FileSystem } from '../../../core/files/file-system'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { Activity } from '../../../domain/activities/activity'
import { activityImageUrl } from '../../../domain/rides/pictures/images'
import { workoutProfileSvg } from '../../../domain/rides/pictures/ride-svg'
import type { WorkoutRecord } from '../../../domain/rides/workout-record'
import { type AspectRatio, rideSvgPath } from '../../../domain/workouts/file-paths'
import type { Workout } from '../../../domain/workouts/workout'
import { ActivityKey, ActivityType } from '../../../enums/activity'
import { MemberRole } from '../../../enums/member'
import type { MemberService } from '../../../members/member-service'
import chartPlaceholder from '../../kit/pictures/chart-placeholder.svg'
import mapPlaceholder from '../../kit/pictures/map-placeholder.svg'
import { useService } from '../../shell/use-view-model'

/** Picture on a card, to be shown in an `img` element. Maps are cropped to fit, charts are stretched. */
export interface Picture {
  src: string
  isMap: boolean
}

/** Fields of a ride or another activity that are needed to find its map and its chart. */
interface Pictured {
  id: string
  updated: DateTime
  /** When the web service last drew pictures of the ride or activity. Null if it has drawn none. */
  imagesLastGenerated: DateTime | null
}

/**
 * Finds the maps and charts of rides and activities. Charts of rides that were recorded here are files on the disk; the web service has all
 * others.
 */
export class ActivityPictures {
  constructor(
    private readonly files: Pick<FileSystem, 'read'>,
    private readonly members: Pick<MemberService, 'getImageVersion'>,
    private readonly links: Pick<DesktopLinkProvider, 'webUrl'>,
    private readonly log: TaggedLogger,
  ) {}

  /** Loads the map or chart of a ride or activity. Null if there's none, or if the web service can't be reached now. */
  async load({ id, updated, imagesLastGenerated }: Pictured, isMap: boolean, aspect: AspectRatio): Promise<Picture | null> {
    const drawn = isMap ? null : await this.files.read(rideSvgPath(id, aspect)).catch(() => null)
    if (drawn) return { src: svgAddress(drawn), isMap }
    if (!imagesLastGenerated) return null
    try {
      const kind = isMap ? 'map' : 'chart'
      const version = await this.members.getImageVersion(kind)
      // The picture's address is given to an `img` element, because that sends the member's cookie along. The web service refuses picture
      // requests that the page's code sends.
      const src = activityImageUrl(kind, { id, updated: updated.toUTC().toISO()! }, this.links.webUrl, aspect, version)
      return src === null ? null : { src, isMap }
    } catch (error) {
      this.log.logWithIndexing(`The picture of ${id} can't be found: ${error}`)
      return null
    }
  }
}

export interface PictureSource {
  workout?: Workout | null
  workoutRecord?: WorkoutRecord | null
  activity?: Activity | null
  /** True to draw the chart in the colour of outside workouts. */
  isOutside?: boolean
}

/** Draws the power chart of a workout at once, without a request: the database has the course of its power. */
export const workoutPicture = ({ points }: Pick<Workout, 'points'>, aspect: AspectRatio, isOutside = false): Picture => {
  const [width, height] = aspect.split(':').map(Number) as [number, number]
  return { src: svgAddress(workoutProfileSvg(points, { width: (254 / height) * width, height: 254 }, isOutside)), isMap: false }
}

export const placeholderPicture = (isMap: boolean): Picture => ({ src: isMap ? mapPlaceholder : chartPlaceholder, isMap })

/**
 * True if a ride's card shows its map rather than its chart. For members who can switch between both, rides with a workout begin with the
 * chart.
 */
export function showsMap({ isExternal, hasPathCoordinates, matchedActivity, workoutId }: WorkoutRecord, hasBoth: boolean): boolean {
  return isExternal && hasPathCoordinates && !(hasBoth && (workoutId || matchedActivity?.workoutId))
}

export const activityHasGpsData = ({ type, runningActivity, values }: Pick<Activity, 'type' | 'runningActivity' | 'values'>): boolean =>
  type === ActivityType.Running
    ? Boolean(runningActivity?.startLocation)
    : values?.find(({ key }) => key === ActivityKey.ExternalActivityHasGpsData)?.value?.toLowerCase() === 'true'

/** Activities without power, such as yoga, have a picture only if they have a route. */
const hasPicture = (activity: Activity) => activity.type <= ActivityType.Swimming || activityHasGpsData(activity)

interface ShownPicture {
  /** Picture on the card. Null if the card shows the icon of the sport instead. */
  picture: Picture | null
  /** Error handler for the `img` element: replaces a picture that can't be loaded with a placeholder. */
  onError: () => void
}

/**
 * Returns the picture of a workout, a ride or an activity, and a placeholder while it loads. `isSwapped` swaps the map and the chart of a
 * ride.
 */
export function useItemPicture(source: PictureSource, aspect: AspectRatio, isSwapped = false, hasBoth = false): ShownPicture {
  const { workout = null, workoutRecord, activity, isOutside = false } = source
  const pictures = useService(ActivityPictures)
  const { isOnline } = useService(OnlineService)
  const done = workoutRecord ?? (activity && hasPicture(activity) ? activity : null)
  const isMap = (workoutRecord ? showsMap(workoutRecord, hasBoth) : !!activity && activityHasGpsData(activity)) !== isSwapped
  const [loaded, setLoaded] = useState<Picture | null>(null)

  const pictured = done && { id: done.id, updated: done.updated, imagesLastGenerated: workoutRecord?.imagesLastGenerated ?? done.updated }
  const key = pictured && JSON.stringify([pictured, isMap, aspect])
  // Loads a picture again that couldn't be loaded offline, once the network is back.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `key` contains everything on which the picture depends.
  useEffect(() => {
    if (!pictured) return
    let isWanted = true
    void pictures.load(pictured, isMap, aspect).then((picture) => isWanted && setLoaded(picture))
    return () => {
      isWanted = false
    }
  }, [key, pictures, isOnline])
  const drawn = useMemo(
    () => (!done && !activity && workout ? workoutPicture(workout, aspect, isOutside) : null),
    [activity, aspect, done, isOutside, workout],
  )
  return { picture: done ? (loaded ?? placeholderPicture(isMap)) : drawn, onError: () => setLoaded(null) }
}

export const hasBothPictures = (members: Pick<MemberService, 'current'>) =>
  members.current?.hasRole?.(MemberRole.NewRideThumbnails) ?? false

export const svgAddress = (svg: string) => `data:image/svg+xml,${encodeURIComponent(svg)}`
