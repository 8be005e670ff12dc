import type { ProjectedLevel } from '../../domain/progression/zones'
import { AiFtpDetectionReason, AiFtpModelVersion, AiFtpUnavailableReason, DetectionUnavailableReason } from '../../enums/ai-ftp'
import { MemberRole } from '../../enums/member'
import { ProgressionId } from '../../enums/progression'
import { PostWorkoutPanel, type PostWorkoutPanelInfo } from './panel'
import { AfterRide } from './test-window'

const levels: [ProgressionId, before: number, after: number, target?: number][] = [
  [ProgressionId.Endurance, 5.1, 5.3],
  [ProgressionId.Tempo, 4.4, 4.7],
  [ProgressionId.SweetSpot, 4.6, 5],
  [ProgressionId.Threshold, 4.9, 5.6, 5.3],
  [ProgressionId.VO2Max, 3.2, 3.2],
  [ProgressionId.Anaerobic, 2, 2],
  [ProgressionId.Sprint, 1, 1],
]

const projected = (change = 1) =>
  levels.map(
    ([progressionId, previousDisplayLevel, after, workoutTarget]): ProjectedLevel => ({
      progressionId,
      previousDisplayLevel,
      workoutTarget,
      displayFinalLevel: previousDisplayLevel + change * (after - previousDisplayLevel),
    }),
  )

const Panel = (info: Partial<PostWorkoutPanelInfo>) => (
  <PostWorkoutPanel
    ftp={250}
    postWorkoutDetectionCheck={null}
    progressionLevels={projected()}
    celebrationData={{
      mainProgressionZone: 'Threshold',
      mainProgressionFinal: 5.6,
      mainProgressionIncrease: 0.7,
      secondaryProgressions: [],
      celebrate: true,
    }}
    onNext={() => {}}
    {...info}
  />
)

export const Increase = () => (
  <AfterRide>
    <Panel />
  </AfterRide>
)

export const InLargeWindow = () => (
  <AfterRide width={1920} height={1048}>
    <Panel />
  </AfterRide>
)

export const NoChange = () => (
  <AfterRide>
    <Panel
      progressionLevels={projected(0)}
      celebrationData={{
        mainProgressionZone: 'Threshold',
        mainProgressionFinal: 4.9,
        mainProgressionIncrease: 0,
        secondaryProgressions: [],
        celebrate: false,
      }}
    />
  </AfterRide>
)

export const DecreaseWithoutPrimaryLevel = () => (
  <AfterRide>
    <Panel progressionLevels={projected(-1)} celebrationData={null} />
  </AfterRide>
)

/** The summary after a workout that aims at a certain level in each training zone. */
export const ScoredWorkout = () => (
  <AfterRide roles={[MemberRole.WorkoutScoring]}>
    <Panel progressionLevels={projected().map((level, index) => ({ ...level, keyLevel: 5, workoutTarget: 5.3 - index / 2 }))} />
  </AfterRide>
)

const detection = { ftp: 255, projectedProgressionLevels: projected(-0.2), aiFtpDetectionModelVersion: AiFtpModelVersion.V1 }

export const DetectedFtp = () => (
  <AfterRide>
    <Panel postWorkoutDetectionCheck={{ detection: { reason: AiFtpDetectionReason.ItWasTime, detection } }} />
  </AfterRide>
)

/** Each notice that says why no FTP can be detected, including the longest one. */
export const NoDetectedFtp = () => (
  <>
    <AfterRide>
      <Panel
        postWorkoutDetectionCheck={{
          details: { reason: AiFtpUnavailableReason.InsufficientData, additionalData: { currentCount: 4, requiredCount: 10 } },
        }}
      />
    </AfterRide>
    <AfterRide>
      <Panel postWorkoutDetectionCheck={{ detectionUnavailableReason: DetectionUnavailableReason.InSpecialtyPhase }} />
    </AfterRide>
    <AfterRide>
      <Panel postWorkoutDetectionCheck={{ details: { reason: AiFtpUnavailableReason.InvalidWeight } }} />
    </AfterRide>
  </>
)

export const German = () => (
  <>
    <AfterRide>
      <Panel
        progressionLevels={projected(-1)}
        celebrationData={{
          mainProgressionZone: 'Schwellenleistungsbereich',
          mainProgressionFinal: 10,
          mainProgressionIncrease: -0.7,
          secondaryProgressions: [],
          celebrate: false,
        }}
      />
    </AfterRide>
    <DetectedFtp />
    <NoDetectedFtp />
  </>
)
