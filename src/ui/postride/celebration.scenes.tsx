import { MemberRole } from '../../enums/member'
import { LevelUpCelebration, WorkoutCompletePanel } from './celebration'
import { AfterRide } from './test-window'

const increases = [
  ['Sweet Spot', 4.3, 1.1],
  ['Tempo', 3.8, 1],
  ['Endurance', 3.8, 1],
  ['Anaerobic', 3.2, 0.8],
  ['VO2 Max', 3.2, 0.8],
] as const

const celebration = {
  mainProgressionZone: 'Threshold',
  mainProgressionFinal: 5.3,
  mainProgressionIncrease: 2.4,
  secondaryProgressions: increases.map(([title, finalNumber, increase]) => ({ title, finalNumber, increase })),
  celebrate: true,
}

const close = () => {}

export const LevelUp = () => (
  <AfterRide>
    <LevelUpCelebration animationData={celebration} closeClick={close} />
  </AfterRide>
)

export const OneLevelInLargeWindow = () => (
  <AfterRide width={1920} height={1048}>
    <LevelUpCelebration animationData={{ ...celebration, secondaryProgressions: [] }} closeClick={close} />
  </AfterRide>
)

export const Complete = () => (
  <AfterRide>
    <WorkoutCompletePanel closeClick={close} />
  </AfterRide>
)

export const CompleteInLargeWindow = () => (
  <AfterRide width={1920} height={1048}>
    <WorkoutCompletePanel closeClick={close} />
  </AfterRide>
)

export const German = () => (
  <>
    <AfterRide roles={[MemberRole.Admin]}>
      <WorkoutCompletePanel
        closeClick={close}
        ctaDesc="Ausreichend Kohlenhydrate vor und während der Trainingseinheit helfen beim nächsten Mal."
        ctaLinkText="Kohlenhydratversorgung bei Ausdauerbelastungen"
        ctaLink="https://glimmerfenn.example/help"
      />
    </AfterRide>
    <div style={{ height: 48 }} />
    <AfterRide>
      <LevelUpCelebration
        animationData={{
          ...celebration,
          mainProgressionZone: 'Schwellenleistungsbereich',
          secondaryProgressions: [{ title: 'Maximale Sauerstoffaufnahme', finalNumber: 10, increase: 0.8 }],
        }}
        closeClick={close}
      />
    </AfterRide>
  </>
)
