import { observer } from 'mobx-react-lite'
import { DesktopLinkProvider } from '../../../../api/links'
import { MemberRole } from '../../../../enums/member'
import { DayIntensity } from '../../../../enums/planning'
import { translate } from '../../../../members/locale/catalog'
import { openRideDescription } from '../../../../planning/day-intensity'
import type { PlannedActivity } from '../../../../planning/planned-activity'
import { SegmentedControl } from '../../../kit/fields/segmented-control'
import { FormattedText } from '../../../kit/formatted-text'
import { DeviceIcon } from '../../../kit/icons/icons'
import { kitElement } from '../../../kit/kit-element'
import { ExternalLink } from '../../../kit/links'
import { Paragraph } from '../../../kit/text'
import { paletteColorForMode } from '../../../kit/tokens'
import { useDayIntensity } from '../../../planning/use-day-intensity'
import { useService } from '../../../shell/use-view-model'
import { messages } from '../messages'
import type { RideDetailViewModel } from '../models/ride-detail'
import type { WorkoutDetailsViewModel } from '../versions'
import { WorkoutLevelRows, WorkoutLevelsSection } from './levels'
import { DetailSection } from './section'

/** Descriptions and notes of a workout, a planned activity or a ride. */
export const WorkoutTexts = observer(({ model, versions }: { model: RideDetailViewModel; versions: WorkoutDetailsViewModel }) => {
  const { isComplete, isOutside, isRide, member, notes, plannedActivity, workout } = model
  const hasRole = (role: MemberRole) => member?.hasRole(role) ?? false
  const isOpenRide = plannedActivity?.isOpenRide ?? false
  const isAhead = !isComplete && !isRide
  return (
    <>
      {workout && isAhead && hasRole(MemberRole.WorkoutLevelsV2) && <WorkoutLevelsSection workoutId={workout.id} />}
      {isAhead && isOutside && !isOpenRide && <OutsideTexts versions={versions} />}
      {isAhead && !isOutside && model.description && <DetailSection headline={translate(messages.description)} html={model.description} />}
      {isAhead && workout && !isOpenRide && hasRole(MemberRole.WorkoutScoring) && <WorkoutLevelRows workout={workout} />}
      {isAhead && model.goals && <DetailSection headline={translate(messages.goals)} html={model.goals} />}
      {isAhead && !isOutside && workout && !isOpenRide && (
        <DetailSection headline={translate(messages.instructions)}>
          <Paragraph level="small">{translate(model.hasInstructions ? messages.hasInstructions : messages.hasNoInstructions)}</Paragraph>
        </DetailSection>
      )}
      {isAhead && plannedActivity?.isOpenRide && <OpenRideInstructions activity={plannedActivity} ftp={model.memberFtp} />}
      {notes && <DetailSection headline={translate(isRide ? messages.rideNotes : messages.notes)} html={notes} />}
    </>
  )
})

/** Lowest and highest power for easy rides without a workout, as a share of the rider's threshold power (FTP). */
const easyPower = { [DayIntensity.EasyRide]: [0.4, 0.6], [DayIntensity.Endurance]: [0.5, 0.7] } as Partial<
  Record<DayIntensity, [number, number]>
>

/** Explains how to ride on a day for which the member's plan has a ride, but no workout. */
const OpenRideInstructions = observer(({ activity, ftp }: { activity: PlannedActivity; ftp: number }) => {
  const intensity = useDayIntensity(activity)
  const text = activity.originalDayOfWeek === null ? '' : openRideDescription(activity.openType, intensity)
  if (!text) return null
  const [low, high] = (easyPower[intensity] ?? []).map((part) => Math.round(part * ftp))
  const minutes = Math.round(activity.duration.as('minutes'))
  return (
    <DetailSection headline={translate(messages.instructions)}>
      <Paragraph level="small">{text}</Paragraph>
      {high && <Paragraph level="small">{translate(messages.rideBetween, { minutes, low, high })}</Paragraph>}
    </DetailSection>
  )
})

/** Describes what to do in an outside workout, either in watts or by how it should feel. */
const OutsideTexts = observer(({ versions }: { versions: WorkoutDetailsViewModel }) => (
  <DetailSection headline={translate(messages.description)}>
    <SegmentedControl variant="small" aria-label={translate(messages.description)}>
      {[false, true].map((isRpe) => (
        <SegmentedControl.Item
          key={`${isRpe}`}
          label={translate(isRpe ? messages.rpeBased : messages.powerBased)}
          isChecked={isRpe === versions.showRpeDescription}
          onChange={() => versions.toggleRpeDescription(isRpe)}
        />
      ))}
    </SegmentedControl>
    {versions.showOutsideWorkoutPushNotice && <PushNotice />}
    <FormattedText level="small" html={versions.workoutDescription} />
  </DetailSection>
))

const PushNotice = observer(() => (
  <Notice>
    <DeviceIcon size={20} />
    <div>
      <Paragraph level="small">{translate(messages.pushNotice)}</Paragraph>
      <ExternalLink level="small" underline href={useService(DesktopLinkProvider).rideSyncUrl()} text={translate(messages.setUpDevices)} />
    </div>
  </Notice>
))

const Notice = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  gap: 12,
  padding: 12,
  border: `1px solid ${paletteColorForMode('grey12', 'grey6', mode)}`,
  '& > :last-child': { flex: 1 },
}))
