import type { ReactNode } from 'react'
import { RideOutcome } from '../../domain/rides/survey/ride-outcome'
import { PerceivedEffort as Kind } from '../../domain/rides/survey/survey-elements'
import { surveyHeadlines } from '../../postride/survey-texts'
import { kitElement } from '../kit/kit-element'
import { SurfaceTheme } from '../kit/theme/theme-provider'
import { colorPalette, ThemeMode } from '../kit/tokens'
import { SurveyView } from './survey'
import { OtherReasonInput, SurveyHeading, SurveyOptionButton } from './survey-pieces'
import { efforts, option, reasons, surveyOf } from './test-survey'

const germanReasons = [
  option(Kind.Time, 'Zeitmangel'),
  option(Kind.Intensity, 'Trainingsbelastungsüberschreitung'),
  option(Kind.Fatigue, 'Erschöpfung von vorangegangenen Trainingseinheiten'),
  option(Kind.Nutrition, 'Zu wenig gegessen'),
  option(Kind.Sleep, 'Schlafmangel'),
  option(Kind.Stress, 'Stress/Antriebslosigkeit'),
  option(Kind.Sick, 'Krankheit'),
  option(Kind.Injured, 'Verletzung'),
  option(Kind.DeviceIssue, 'Leistungsmesserverbindungsprobleme'),
  option(Kind.Other, 'Sonstiges'),
]

const Window = kitElement('div')({ margin: '-24px -24px 40px', background: colorPalette.black, 'main:has(&)': { minWidth: 'max-content' } })

/** Shows the survey on the dark background that it has after a ride, in the light theme, too. */
const AfterRide = ({ width = 960, height = 640, children }: { width?: number; height?: number; children: ReactNode }) => (
  <SurfaceTheme mode={ThemeMode.Dark}>
    <Window style={{ width, height }}>{children}</Window>
  </SurfaceTheme>
)

const chosen = surveyOf(RideOutcome.Pass, efforts, { canSkip: true })
chosen.handleOptionSelect(efforts[2]!)

const struggled = surveyOf(RideOutcome.Struggle, efforts)
struggled.handleOptionSelect(efforts[4]!)
struggled.handleOptionSelect(reasons[2]!)

const failed = surveyOf(RideOutcome.Fail, reasons)

const told = surveyOf(RideOutcome.Fail, efforts)
told.handleOptionSelect(efforts[4]!)
told.handleOptionSelect(reasons[9]!)

const saving = surveyOf(RideOutcome.Pass, efforts)
saving.handleOptionSelect(efforts[1]!)
void saving.handleSubmit()

export const Efforts = () => (
  <AfterRide>
    <SurveyView survey={chosen} />
  </AfterRide>
)

export const EffortsInLargeWindow = () => (
  <AfterRide width={1920} height={1080}>
    <SurveyView survey={chosen} />
  </AfterRide>
)

export const Reasons = () => (
  <AfterRide>
    <SurveyView survey={failed} />
  </AfterRide>
)

export const ReasonsInLargeWindow = () => (
  <AfterRide width={1920} height={1080}>
    <SurveyView survey={struggled} />
  </AfterRide>
)

export const OwnWords = () => (
  <AfterRide>
    <SurveyView survey={told} />
  </AfterRide>
)

export const Busy = () => (
  <AfterRide>
    <SurveyView survey={saving} />
  </AfterRide>
)

const outside = { isOutside: true, hasAssociatedWorkout: false }
const pages: Parameters<typeof surveyHeadlines>[0][] = [
  { type: RideOutcome.Pass, isChildSurvey: false, isRpeSurvey: true },
  { type: RideOutcome.Fail, isChildSurvey: false },
  { type: RideOutcome.OutsideWorkoutFail, isChildSurvey: false, pendingSurvey: outside },
  { type: RideOutcome.OutsideWorkoutPass, isChildSurvey: false, pendingSurvey: { isOutside: true, hasAssociatedWorkout: true } },
  { type: RideOutcome.Fail, isChildSurvey: true },
  { type: RideOutcome.CutShortPass, isChildSurvey: true },
]

const List = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 32, maxWidth: 480 })

export const Headings = () => (
  <List>
    {pages.map((page) => {
      const { headline, subhead, headlineOther } = surveyHeadlines(page)
      return (
        <List key={headline + subhead} style={{ gap: 12 }}>
          <SurveyHeading text={headline} subhead={subhead} />
          {headlineOther && <SurveyHeading text={headlineOther} />}
        </List>
      )
    })}
  </List>
)

/** The survey's answers in the narrow side panel, which shows the details of an old ride. */
export const InSidePanel = () => (
  <List style={{ maxWidth: 280, gap: 8 }}>
    <SurveyOptionButton text="Hard" isSelected={false} isSidebar />
    <SurveyOptionButton text="Very Hard" isSelected isSidebar />
    <OtherReasonInput text={'The fan stopped in the second block, and my legs with it.\n'.repeat(8)} />
  </List>
)

const german = surveyOf(RideOutcome.Fail, germanReasons, { canSkip: true })
const germanWords = surveyOf(RideOutcome.Fail, germanReasons)
germanWords.handleOptionSelect(germanReasons[9]!)

export const German = () => (
  <>
    <AfterRide>
      <SurveyView survey={german} />
    </AfterRide>
    <AfterRide>
      <SurveyView survey={germanWords} />
    </AfterRide>
    <Headings />
  </>
)
