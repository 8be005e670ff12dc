import { DateTime, type Duration } from 'luxon'
import { observer } from 'mobx-react-lite'
import { type ComponentType, type ReactNode, useState } from 'react'
import { ExternalService } from '../../../enums/services'
import { displayLanguage, translate } from '../../../members/locale/catalog'
import type { IconProps } from '../../kit/icons/icon'
import { GroupIcon, PlanIcon, RepeatIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { Label, LineClamp, Paragraph } from '../../kit/text'
import { colorPalette, fontFamily, paletteColorForMode } from '../../kit/tokens'
import { Tooltip } from '../../kit/tooltip'
import { CardOrientation, useWorkoutCardContext } from './card-shape'
import { messages } from './messages'

/** External services that cards can name as the source of a ride, in the order of display. */
const services = [ExternalService.Hammerhead, ExternalService.Wahoo, ExternalService.Garmin, ExternalService.Zwift]

/** Badges over a ride's picture that name the external services from which the ride came. */
export function OverlayIcons({ source }: { source?: ExternalService | readonly ExternalService[] | null }) {
  const named = [source ?? []].flat().filter((one) => services.includes(one))
  return named.length > 0 ? (
    <Badges>
      {named.map((service) => (
        <Badge key={service}>{ExternalService[service]}</Badge>
      ))}
    </Badges>
  ) : null
}

interface SyncFooterProps {
  source: readonly ExternalService[]
  /** For each external service, whether it has received the workout. */
  sourceSyncedState?: ReadonlyMap<ExternalService, boolean>
}

/** Bottom line of a card. It names the external services that have received the workout. */
export const SyncFooter = observer(({ source, sourceSyncedState = new Map() }: SyncFooterProps) => (
  <SignRow>
    {services
      .filter((service) => source.includes(service) && sourceSyncedState.get(service))
      .map((service) => {
        const name = ExternalService[service]!
        return (
          <Badge key={service} role="img" aria-label={translate(messages.readyOn, { service: name })}>
            {name}
          </Badge>
        )
      })}
  </SignRow>
))

interface GroupWorkoutAthletesProps {
  attending: readonly { avatarUrl: string }[]
}

export function GroupWorkoutAthletes({ attending }: GroupWorkoutAthletesProps) {
  const size = useWorkoutCardContext().orientation === CardOrientation.Landscape ? 32 : 20
  const shown = attending.slice(0, 2)
  const others = attending.length - 2
  return attending.length > 0 ? (
    <SignRow>
      {shown.map(({ avatarUrl }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two riders may have the same picture.
        <Avatar key={index} src={avatarUrl} alt="" width={size} height={size} style={{ marginInlineStart: index && -size / 2 }} />
      ))}
      {others > 0 && <Paragraph level="micro">+{others}</Paragraph>}
    </SignRow>
  ) : null
}

interface OverlayTitleProps {
  title: string
  orientation?: CardOrientation
  /** Small icon before the title. */
  children?: ReactNode
  isPlanAssociated?: boolean
  isGroupWorkout?: boolean
  isRecurring?: boolean
  noHover?: boolean
  hasTooltip?: boolean
  tooltipText?: string
}

/** Title over a card's picture, with icons if the workout belongs to a plan, a group or a repeating series. */
export function OverlayTitle({ title, orientation = CardOrientation.Portrait, children, noHover = false, ...about }: OverlayTitleProps) {
  const { isPlanAssociated = false, isGroupWorkout = false, isRecurring = false, hasTooltip = false, tooltipText } = about
  const chip = (
    <Chip>
      {children}
      <LineClamp lines={2} title={title || undefined}>
        {title}
      </LineClamp>
    </Chip>
  )
  return (
    <Overlay style={noHover ? { pointerEvents: 'none' } : undefined} data-orientation={CardOrientation[orientation]}>
      {hasTooltip && tooltipText ? (
        <WhenNear text={tooltipText} isDisabled={noHover}>
          {chip}
        </WhenNear>
      ) : (
        chip
      )}
      <Marks isPlanAssociated={isPlanAssociated} isGroupWorkout={isGroupWorkout} isRecurring={isRecurring} noHover={noHover} />
    </Overlay>
  )
}

interface MarksProps {
  isPlanAssociated?: boolean
  isGroupWorkout?: boolean
  isRecurring?: boolean
  noHover?: boolean
}

/** Icons that say whether a workout belongs to a plan, a group or a repeating series. */
export const Marks = observer(({ isPlanAssociated, isGroupWorkout, isRecurring, noHover = false }: MarksProps) => (
  <SignRow>
    {isPlanAssociated && <Mark sign={PlanIcon} text={translate(messages.partOfPlan)} isDisabled={noHover} />}
    {isGroupWorkout && <Mark sign={GroupIcon} text={translate(messages.groupWorkout)} isDisabled={noHover} />}
    {isRecurring && <Mark sign={RepeatIcon} text={translate(messages.recurring)} isDisabled={noHover} />}
  </SignRow>
))

const Mark = ({ sign: Sign, text, isDisabled }: { sign: ComponentType<IconProps>; text: string; isDisabled: boolean }) => (
  <WhenNear text={text} isDisabled={isDisabled}>
    <Sign size={14} color="grey9" ariaLabel={text} />
  </WhenNear>
)

/**
 * Creates the tooltip of an icon only when the pointer enters. With three hidden tooltips on each card, a week of the calendar would take
 * three times as long to appear.
 */
function WhenNear({ text, isDisabled, children }: { text: string; isDisabled: boolean; children: ReactNode }) {
  const [isNear, setNear] = useState(false)
  return (
    <Toggle onPointerEnter={() => setNear(!isDisabled)} onPointerLeave={() => setNear(false)}>
      {isNear ? <Tooltip active hideArrow isToggleInteractive toggleElement={<Toggle>{children}</Toggle>} text={text} /> : children}
    </Toggle>
  )
}

interface SchedulingBarProps {
  /** Start time, counted from midnight. */
  timeOfDay?: Duration | null
  isLarge?: boolean
  width?: number
}

/** Start time of a planned activity, shown above its card. */
export const SchedulingBar = ({ timeOfDay, isLarge = false, width }: SchedulingBarProps) =>
  timeOfDay && !isLarge ? <Label style={{ width: width ?? '100%', padding: '4px 0' }}>{timeText(timeOfDay)}</Label> : null

/** Returns a time of day in the member's language, for example "6:30 PM". `timeOfDay` is counted from midnight. */
export const timeText = (timeOfDay: Duration) =>
  DateTime.fromMillis(timeOfDay.toMillis(), { zone: 'utc' }).toLocaleString(DateTime.TIME_SIMPLE, { locale: displayLanguage() })

const Toggle = kitElement('span')({ display: 'inline-flex', minWidth: 0 })

const SignRow = kitElement('div')({ display: 'flex', flex: 'none', alignItems: 'center', gap: 6 })

const Badges = kitElement('div')({
  position: 'absolute',
  insetInlineStart: 4,
  top: 4,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'flex-start',
  gap: 2,
})

/** Badge with the name of an external service as text, because we may not use the services' logos. */
const Badge = kitElement('span')({
  padding: '0 4px',
  borderRadius: 2,
  background: 'rgba(21,21,21,0.8)',
  color: colorPalette.white,
  fontFamily,
  fontSize: '1rem',
  fontWeight: 600,
  lineHeight: '1.4rem',
})

const Avatar = kitElement('img')({ borderRadius: '50%', objectFit: 'cover' })

const Overlay = kitElement('div')({
  position: 'absolute',
  insetInline: 4,
  top: 4,
  display: 'flex',
  alignItems: 'flex-start',
  justifyContent: 'space-between',
  gap: 4,
})

const Chip = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 4,
  minWidth: 0,
  padding: '2px 6px',
  borderRadius: 2,
  background: paletteColorForMode('white', 'black', mode),
  color: paletteColorForMode('grey1', 'grey15', mode),
  fontFamily,
  fontSize: '1.4rem',
  fontWeight: 600,
  lineHeight: '1.8rem',
}))
