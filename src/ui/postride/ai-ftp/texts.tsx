import type { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { DesktopLinkProvider } from '../../../api/links'
import { AiFtpDetectionReason, AiFtpModelVersion } from '../../../enums/ai-ftp'
import { translate } from '../../../members/locale/catalog'
import type { FtpChangeData, FtpChangeType } from '../../../postride/ai-ftp/ftp-change'
import type { useCountdown } from '../../kit/countdown'
import { InlineElementText } from '../../kit/inline-element-text'
import { ExternalLink } from '../../kit/links'
import { useService } from '../../shell/use-view-model'
import { messages, resultHeadings, resultTexts, revealHeadings, revealNotes, revealTexts, revealTitles } from './messages'

/** Days after a detection of the FTP until the member can start the next one. */
export const AiFtpDetectionValidityDays = 28

export const aiFtpValidityText = () => translate(messages.validity, { days: AiFtpDetectionValidityDays })

/** Texts that follow after the member has accepted or refused a new FTP. `ftp` is the FTP that now applies. */
export const ftpChangeResultTexts = (kind: FtpChangeType | 'rejected', ftp: number) => ({
  heading: translate(resultHeadings[kind]),
  firstBullet: translate(resultTexts[kind], { ftp }),
  thirdBullet: translate(messages.keepAnEye),
  acceptLabel: translate(messages.gotIt),
})

interface Suggestion {
  firstName: string
  ftp: FtpChangeData
  /** Why the web service has looked for a new FTP. For some reasons it only adjusts the old one. */
  reason?: AiFtpDetectionReason
  modelVersion?: AiFtpModelVersion
}

/** Texts of the page that presents a new FTP, including the labels of its buttons. */
export function revealTextsOf({ firstName, ftp: { current, suggested, changeType }, reason, modelVersion }: Suggestion) {
  const adjustment = adjustmentKind(reason, modelVersion)
  const kind = adjustment ?? changeType
  const accept = adjustment === 'adjustment' || adjustment === 'top' ? messages.adjustFtp : messages.acceptFtp
  const isDecision = adjustment !== undefined || changeType !== 'not-changed'
  return {
    ftpHeading: translate(revealTitles[adjustment ?? 'estimate']),
    heading: translate(revealHeadings[kind], { firstName }),
    body: translate(revealTexts[kind]),
    body2: adjustment && translate(revealNotes[adjustment === 'top' ? 'adjustment' : adjustment]),
    acceptLabel: isDecision ? translate(accept, { ftp: suggested }) : translate(messages.continue),
    rejectLabel: isDecision ? translate(messages.keepFtp, { ftp: current }) : undefined,
  }
}

function adjustmentKind(reason?: AiFtpDetectionReason, modelVersion?: AiFtpModelVersion) {
  if (reason === AiFtpDetectionReason.SpecialtyPhaseMaxedOutProgressionLevels) return 'top'
  if (reason !== AiFtpDetectionReason.UnexpectedWorkoutFailure) return undefined
  return modelVersion === AiFtpModelVersion.V2 ? 'aiAdjustment' : 'adjustment'
}

/** Formats a duration in whole hours, or from 24 hours on in days and hours: "1 day and 6 hours". */
export function formatTimeSpan(from: DateTime, to: DateTime): string {
  const hours = Math.trunc(to.diff(from).as('hours'))
  if (hours < 1) return translate(messages.lessThanAnHour)
  if (hours < 24) return translate(messages.hours, { hours })
  const days = Math.floor(hours / 24)
  const remainingHours = hours % 24
  return remainingHours ? translate(messages.daysAndHours, { days, remainingHours }) : translate(messages.days, { days })
}

/** Formats the time until the next detection of an FTP, such as "3 min : 10 sec". Larger units are left out if they are 0. */
export function formatTimeLeft({ days, hours, minutes, seconds }: ReturnType<typeof useCountdown>): string {
  const parts: [number, string][] = [
    [days, translate(messages.day, { days })],
    [hours, translate(messages.hr)],
    [minutes, translate(messages.min)],
    [seconds, translate(messages.sec)],
  ]
  const largest = parts.findIndex(([value]) => value > 0)
  if (largest === -1) return ''
  return parts
    .slice(largest)
    .map(([value, unit]) => `${value} ${unit}`)
    .join(' : ')
}

/** Link to the help page about the detection of an FTP. */
export const LearnMoreLink = observer(() => (
  <ExternalLink href={useService(DesktopLinkProvider).aiFtpUrl()} level="small" underline aria-label={translate(messages.learnMoreName)}>
    {translate(messages.learnMore)}
  </ExternalLink>
))

export const ReplacementWorkoutNotice = ({ name }: { name: string }) => (
  <InlineElementText id={messages.testReplaced} values={{ children: <b>{name}</b> }} />
)
