import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { type ReactNode, use, useState } from 'react'
import { isFtpTestWorkout } from '../../../domain/ftp'
import { translate } from '../../../members/locale/catalog'
import { MemberSettingKey } from '../../../members/setting-keys'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { AiFtpReminderDelay, reminderDays } from '../../../postride/ai-ftp/offer'
import type { FtpTestRef } from '../../../postride/ai-ftp/workflow'
import { Button } from '../../kit/buttons'
import { useCountdown } from '../../kit/countdown'
import { Select } from '../../kit/fields/select/select'
import { InformationIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { Heading, Paragraph } from '../../kit/text'
import { colorPalette } from '../../kit/tokens'
import { Tooltip } from '../../kit/tooltip'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { useMemberNow, useMemberSetting } from '../../shell/hooks'
import { LinkButton } from './frame'
import { messages } from './messages'
import { formatTimeLeft } from './texts'

interface AiFtpAvailableCardProps {
  onShowFtp: () => void
  onDelay: (delay: AiFtpReminderDelay) => void
  setDelayAfterNextWorkout: (isDelayed: boolean) => void
}

/** Offers to look at a new FTP now, or to be reminded of it later. */
export const AiFtpAvailableCard = observer(({ onShowFtp, ...reminder }: AiFtpAvailableCardProps) => {
  const [isAsking, setAsking] = useState(false)
  if (isAsking) return <ReminderForm {...reminder} onClose={() => setAsking(false)} />
  return (
    <Card>
      <Row>
        <div style={{ minWidth: 0 }}>
          <Line>
            <Paragraph tag="span" level="small" weight="semibold" color="green3">
              {translate(messages.available)}
            </Paragraph>
            <AboutAiFtp text={translate(messages.aboutText)} />
          </Line>
          <Heading level={5} tag="h2">
            {translate(messages.detectNewFtp)}
          </Heading>
        </div>
        <Button level="large" onClick={onShowFtp}>
          {translate(messages.detectFtp)}
        </Button>
      </Row>
      <Strip>
        <Paragraph level="small">
          {translate(messages.notReady)}&nbsp;&nbsp;
          <LinkButton onClick={() => setAsking(true)}>{translate(messages.remindMe)}</LinkButton>
        </Paragraph>
      </Strip>
    </Card>
  )
})

const { NextWorkout, OneWeek, TwoWeeks } = AiFtpReminderDelay

const ReminderForm = observer(
  ({ onDelay, setDelayAfterNextWorkout, onClose }: Omit<AiFtpAvailableCardProps, 'onShowFtp'> & { onClose: () => void }) => {
    const { logger } = use(ScreenServicesContext)
    const [chosen, choose] = useState(NextWorkout)
    const [, setDelay] = useMemberSetting(MemberSettingKey.AiFtpDelay)
    const today = useMemberNow().startOf('day')
    const apply = () => {
      const days = reminderDays[chosen]
      setDelay(days ? today.plus({ days }).toUTC() : null).catch((error) =>
        logger('AiFtp').logWithIndexing("The reminder can't be stored:", error),
      )
      if (!days) setDelayAfterNextWorkout(true)
      onDelay(chosen)
      onClose()
    }
    return (
      <Card>
        <Row>
          <Heading level={6} tag="h2" id="reminder-question">
            {translate(messages.whenToRemind)}
          </Heading>
        </Row>
        <Row>
          <div style={{ flex: '1 1 220px' }}>
            <Select
              id="reminder-options"
              aria-labelledby="reminder-question"
              placeholder={translate(messages.selectOption)}
              value={chosen}
              onChange={choose}
              options={[
                { value: NextWorkout, label: translate(messages.afterNextWorkout) },
                { value: OneWeek, label: translate(messages.inOneWeek) },
                { value: TwoWeeks, label: translate(messages.inTwoWeeks) },
              ]}
            />
          </div>
          <Button variant="secondary" onClick={onClose}>
            {translate(messages.cancel)}
          </Button>
          <Button onClick={apply}>{translate(messages.next)}</Button>
        </Row>
      </Card>
    )
  },
)

/** Says when the member will be reminded of the new FTP. */
export const AiFtpReminderStatus = observer(({ delayAfterNextWorkout }: { delayAfterNextWorkout: boolean }) => {
  const [aiFtpDelay] = useMemberSetting(MemberSettingKey.AiFtpDelay)
  if (delayAfterNextWorkout) return <Notice>{translate(messages.remindAfterNextWorkout)}</Notice>
  return aiFtpDelay && <AiFtpReminderNotice aiFtpDelay={aiFtpDelay} />
})

export const AiFtpReminderNotice = observer(({ aiFtpDelay }: { aiFtpDelay: DateTime }) => {
  const days = Math.floor(aiFtpDelay.diff(useMemberNow(), 'days').days) + 1
  if (days < 1) return null
  return (
    <Notice>
      {translate(messages.isAvailable)} {translate(messages.remindIn, { days })}
    </Notice>
  )
})

interface AiFtpCountdownProps {
  countDownLabel: string
  /** Time in UTC at which an FTP can be detected again. */
  nextAiFtpAvailability: string
  tooltipText?: string
}

/** Counts down to the day on which an FTP can be detected again. */
export const AiFtpCountdown = observer(({ countDownLabel, nextAiFtpAvailability, tooltipText }: AiFtpCountdownProps) => {
  const now = useMemberNow()
  const target = DateTime.fromISO(nextAiFtpAvailability, { zone: 'utc' }).setZone(now.zone).startOf('day')
  const left = useCountdown(target, () => DateTime.now())
  return (
    <Notice tooltipText={tooltipText}>
      {countDownLabel} <Time role="timer">{formatTimeLeft(left)}</Time>
    </Notice>
  )
})

export const SpecialtyPhaseNotice = observer(() => (
  <Notice tooltipText={translate(messages.specialtyPhaseText)}>{translate(messages.specialtyPhase)}</Notice>
))

interface NoticeProps {
  /** The id of the text element. */
  id?: string
  tooltipText?: string
  children: ReactNode
}

/** A line of text about the detection of an FTP, with a tooltip that explains it. */
export const Notice = ({ id, tooltipText, children }: NoticeProps) => (
  <Line>
    <Paragraph level="small" id={id} style={{ textAlign: 'center' }}>
      {children}
    </Paragraph>
    {tooltipText && <AboutAiFtp text={tooltipText} />}
  </Line>
)

const AboutAiFtp = observer(({ text }: { text: string }) => (
  <Tooltip toggleElement={<InformationIcon size={16} />} ariaLabel={translate(messages.about)} text={text} placement="top" large />
))

/**
 * Whether this planned activity is an FTP test that the member needn't ride if their FTP is detected. It's neither done nor skipped yet.
 */
export const isUpcomingFtpTest = (activity: PlannedActivity | null | undefined): boolean =>
  !!activity && isFtpTestWorkout(activity.workoutId) && !activity.isSkipped && !activity.isComplete && !activity.isOpenRide

/** Returns what the detection of an FTP needs to know about the planned FTP test that it replaces. */
export const plannedFtpTest = ({ id: activityId, workoutId, workout, name }: PlannedActivity): FtpTestRef => ({
  workoutId: workoutId!,
  activityId,
  name: workout?.name ?? name ?? '',
})

const Card = kitElement('section')(({ theme: { mode } }) => ({
  boxSizing: 'border-box',
  width: '100%',
  maxWidth: 560,
  borderRadius: 4,
  background: colorPalette[mode === 'dark' ? 'grey3' : 'grey14'],
}))

const Row = kitElement('div')({
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'center',
  justifyContent: 'space-between',
  gap: 12,
  padding: '8px 20px',
  '& + &': { paddingTop: 0 },
})

const Strip = kitElement('div')(({ theme: { mode } }) => ({
  padding: '6px 20px',
  borderTop: `1px solid ${colorPalette[mode === 'dark' ? 'grey5' : 'grey12']}`,
}))

const Line = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 8 })
const Time = kitElement('span')({ fontWeight: 600, fontVariantNumeric: 'tabular-nums' })
