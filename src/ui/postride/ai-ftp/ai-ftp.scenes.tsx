import { DateTime } from 'luxon'
import { useState } from 'react'
import { trainingZones } from '../../../domain/progression/zone-levels'
import { AiFtpDetectionReason, AiFtpModelVersion, AiFtpUnavailableReason } from '../../../enums/ai-ftp'
import { ftpChange } from '../../../postride/ai-ftp/ftp-change'
import { aiFtpForTests } from '../../../postride/ai-ftp/test-ai-ftp'
import type { AiFtpWorkflow } from '../../../postride/ai-ftp/workflow'
import { Column } from '../../kit/gallery/layout'
import { AfterRide } from '../test-window'
import { AiFtpAvailableCard, AiFtpCountdown, AiFtpReminderStatus, SpecialtyPhaseNotice } from './availability'
import { AiFtpStepView } from './overlay'
import { FtpTestLink } from './workout-link'

const levels = trainingZones.map((progressionId, at) => ({
  progressionId,
  previousDisplayLevel: at === 4 ? 9.9 : 5.2 - at * 0.4,
  displayFinalLevel: at === 4 ? 9.7 : 4.8 - at * 0.4,
}))
const never = () => new Promise<never>(() => {})

interface StepProps {
  /** Opens the screen to show, one of those that lead a member through the detection of their FTP. */
  to: (flow: AiFtpWorkflow) => unknown
  /** Replaces answers of the simulated web service. */
  service?: Parameters<typeof aiFtpForTests>[0]
  width?: number
  height?: number
}

/** Shows one screen of the detection of an FTP, in the application's smallest window. */
function Step({ to, service = {}, ...size }: StepProps) {
  const [{ workflow }] = useState(() => {
    const flow = aiFtpForTests(service)
    flow.workflow.initAiFtpWorkflowWithCheckBypass('career')
    void to(flow.workflow)
    return flow
  })
  return (
    <AfterRide {...size}>
      <AiFtpStepView orchestrator={workflow} />
      {workflow.canTakeFtpTest && <FtpTestLink orchestrator={workflow} />}
    </AfterRide>
  )
}

const scene =
  (...steps: StepProps[]) =>
  () => (
    <>
      {steps.map((step, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they never change.
        <Step key={at} {...step} />
      ))}
    </>
  )

const large = { width: 1920, height: 1080 }
const reveal = (suggested: number): StepProps => ({
  to: (flow) => flow.revealFtp(ftpChange(250, suggested, AiFtpModelVersion.V1), levels),
})
const afterRide = (reason: AiFtpDetectionReason, ftp: number, aiFtpDetectionModelVersion = AiFtpModelVersion.V1): StepProps => ({
  to: (flow) =>
    flow.initPostWorkoutAiFtpWorkflow(
      'post-workout',
      { ftp, projectedProgressionLevels: levels, aiFtpDetectionModelVersion },
      reason,
      levels,
    ),
})
const { UnexpectedWorkoutFailure, SpecialtyPhaseMaxedOutProgressionLevels } = AiFtpDetectionReason

const detect: StepProps = { to: (flow) => flow.readyForReveal() }
const detecting: StepProps = {
  to: (flow) => {
    flow.beginDetection()
    Object.assign(flow.activeViewModel!, { linesDone: 2 })
  },
  service: { detect: never },
}
const increase = reveal(255)
const same = reveal(250)
const decrease = reveal(242)
const adjustment = afterRide(UnexpectedWorkoutFailure, 245)
const aiAdjustment = afterRide(UnexpectedWorkoutFailure, 245, AiFtpModelVersion.V2)
const top = afterRide(SpecialtyPhaseMaxedOutProgressionLevels, 255)

export const Detect = scene(detect, { ...detect, ...large })
export const Detecting = scene(detecting)
export const Increase = scene(increase, { ...increase, ...large })
export const SameOrLower = scene(same, decrease)
export const Adjustments = scene(adjustment, aiAdjustment)
export const TopOfProgression = scene(top, { ...top, ...large })

const survey: StepProps = { to: (flow) => flow.rejectionSurvey(ftpChange(250, 255, AiFtpModelVersion.V1), levels) }
export const RejectionSurvey = scene(survey)

/** The member accepts the new FTP, but the web service can't be reached. */
export const FailedDecision = scene({
  ...increase,
  service: { acceptFtp: () => Promise.reject(new Error('away')) },
  to: (flow) => {
    increase.to(flow)
    const { activeViewModel } = flow
    if (activeViewModel && 'acceptFtp' in activeViewModel) void activeViewModel.acceptFtp()
  },
})

const workout = { workoutId: 115751, name: 'Pettit', activityId: 'planned' }
const result = (accepted: boolean, suggested: number, replacement = false): StepProps => ({
  to: (flow) => flow.decisionTaken(accepted, ftpChange(250, suggested, AiFtpModelVersion.V1), levels, replacement ? workout : null),
})
export const Result = scene(result(true, 255, true), { ...result(true, 255, true), ...large })
export const ResultWithoutIncrease = scene(result(true, 242), result(false, 255))

const days = (count: number) => DateTime.utc().plus({ days: count }).toISO()
const nextAiFtpAvailability = days(12)
const unavailable = (reason: AiFtpUnavailableReason, additionalData = {}): StepProps => ({
  to: (flow) => flow.cannotShowAiFtp({ reason, additionalData }),
})
const detection = { ftp: 255, projectedProgressionLevels: levels, aiFtpDetectionModelVersion: AiFtpModelVersion.V1 }
const { Error: Failure, InsufficientData, FtpChangedTooRecently, FtpDetectionViewedTooRecently } = AiFtpUnavailableReason
const tooFewRides = unavailable(InsufficientData, { currentCount: 4, requiredCount: 10 })
const changed = unavailable(FtpChangedTooRecently, { lastChanged: days(-2), nextAiFtpAvailability })
const viewed = unavailable(FtpDetectionViewedTooRecently, { lastViewed: days(-1.25), nextAiFtpAvailability, detection })

export const TooFewRides = scene(tooFewRides, { ...tooFewRides, ...large })
export const TooRecently = scene(changed, viewed)
export const Failed = scene(unavailable(Failure), { to: (flow) => flow.apiError() })

const nothing = () => {}
const card = <AiFtpAvailableCard onShowFtp={nothing} onDelay={nothing} setDelayAfterNextWorkout={nothing} />
const notices = (
  <Column>
    {card}
    <AiFtpCountdown countDownLabel="New AI FTP Estimate available in" nextAiFtpAvailability={nextAiFtpAvailability} tooltipText="Why?" />
    <AiFtpReminderStatus delayAfterNextWorkout={false} />
    <AiFtpReminderStatus delayAfterNextWorkout />
    <SpecialtyPhaseNotice />
  </Column>
)

export const Availability = () => <AfterRide aiFtpDelay={DateTime.utc().plus({ days: 6 })}>{notices}</AfterRide>

export const German = () => (
  <>
    {scene(detect, detecting, increase, decrease, aiAdjustment, top, survey, result(true, 255, true), tooFewRides, changed, viewed)()}
    <Availability />
  </>
)
