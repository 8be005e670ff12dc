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

/** What an `img` shows. Maps are cut to its box, and charts stretched. */
export interface Picture {
  src: string
  isMap: boolean
}

/** A ride or an activity, as its pictures need it. */
interface Pictured {
  id: string
  updated: DateTime
  /** Empty when the web service has none. */
  imagesLastGenerated: DateTime | null
}

/** Finds the pictures of what was done: charts on the disk, where rides from here have theirs, and all others at the web service. */
export class ActivityPictures {
  constructor(
    private readonly files: Pick<FileSystem, 'read'>,
    private readonly members: Pick<MemberService, 'getImageVersion'>,
    private readonly links: Pick<DesktopLinkProvider, 'webUrl'>,
    private readonly log: TaggedLogger,
  ) {}

  /** Null when there's none, or none that can be had now. */
  async load({ id, updated, imagesLastGenerated }: Pictured, isMap: boolean, aspect: AspectRatio): Promise<Picture | null> {
    const drawn = isMap ? null : await this.files.read(rideSvgPath(id, aspect)).catch(() => null)
    if (drawn) return { src: svgAddress(drawn), isMap }
    if (!imagesLastGenerated) return null
    try {
      const kind = isMap ? 'map' : 'chart'
      const version = await this.members.getImageVersion(kind)
      // An `img` gets it with the member's cookie. Requests of the page itself are refused.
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
  /** Drawn in the colour of workouts outside. */
  isOutside?: boolean
}

/** Drawn at once: its course is in the database. */
export const workoutPicture = ({ points }: Pick<Workout, 'points'>, aspect: AspectRatio, isOutside = false): Picture => {
  const [width, height] = aspect.split(':').map(Number) as [number, number]
  return { src: svgAddress(workoutProfileSvg(points, { width: (254 / height) * width, height: 254 }, isOutside)), isMap: false }
}

export const placeholderPicture = (isMap: boolean): Picture => ({ src: isMap ? mapPlaceholder : chartPlaceholder, isMap })

/** A route says more than a chart, unless the ride had a workout and the member sees both. */
export function showsMap({ isExternal, hasPathCoordinates, matchedActivity, workoutId }: WorkoutRecord, hasBoth: boolean): boolean {
  return isExternal && hasPathCoordinates && !(hasBoth && (workoutId || matchedActivity?.workoutId))
}

export const activityHasGpsData = ({ type, runningActivity, values }: Pick<Activity, 'type' | 'runningActivity' | 'values'>): boolean =>
  type === ActivityType.Running
    ? Boolean(runningActivity?.startLocation)
    : values?.find(({ key }) => key === ActivityKey.ExternalActivityHasGpsData)?.value?.toLowerCase() === 'true'

/** Yoga without a route has nothing to draw. */
const hasPicture = (activity: Activity) => activity.type <= ActivityType.Swimming || activityHasGpsData(activity)

interface ShownPicture {
  /** Null where the card shows the sign of the sport. */
  picture: Picture | null
  /** For the `img`: what can't be loaded gives way to a placeholder. */
  onError: () => void
}

/** The picture of a workout, a ride or an activity, with a placeholder until it has come. `isSwapped` turns map and chart of a ride round. */
export function useItemPicture(source: PictureSource, aspect: AspectRatio, isSwapped = false, hasBoth = false): ShownPicture {
  const { workout = null, workoutRecord, activity, isOutside = false } = source
  const pictures = useService(ActivityPictures)
  const { isOnline } = useService(OnlineService)
  const done = workoutRecord ?? (activity && hasPicture(activity) ? activity : null)
  const isMap = (workoutRecord ? showsMap(workoutRecord, hasBoth) : !!activity && activityHasGpsData(activity)) !== isSwapped
  const [loaded, setLoaded] = useState<Picture | null>(null)

  const pictured = done && { id: done.id, updated: done.updated, imagesLastGenerated: workoutRecord?.imagesLastGenerated ?? done.updated }
  const key = pictured && JSON.stringify([pictured, isMap, aspect])
  // What was out of reach comes when the network is back.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key has all that counts.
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
