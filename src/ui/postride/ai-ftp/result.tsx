import { observer } from 'mobx-react-lite'
import { type ReactNode, use, useState } from 'react'
import { AiFtpModelVersion } from '../../../enums/ai-ftp'
import { MemberSettingService } from '../../../members/member-settings'
import { MemberSettingKey } from '../../../members/setting-keys'
import { ftpChange } from '../../../postride/ai-ftp/ftp-change'
import { defaultReplacementWorkout } from '../../../postride/ai-ftp/service'
import type { AiFtpResultViewModel } from '../../../postride/ai-ftp/steps'
import { Button } from '../../kit/buttons'
import { kitElement } from '../../kit/kit-element'
import { Paragraph } from '../../kit/text'
import { fontFamily } from '../../kit/tokens'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { useService } from '../../shell/use-view-model'
import { ProgressionLevelsPanel } from '../levels-panel'
import { DebugBar, StepPage } from './frame'
import { messages } from './messages'
import { ftpChangeResultTexts, ReplacementWorkoutNotice } from './texts'
import { useWorkout, WorkoutLink } from './workout-link'

/** Shows what changes after the member has accepted or refused the detected FTP. */
export const AiFtpResultScreen = observer(({ viewModel }: { viewModel: AiFtpResultViewModel }) => {
  const { logger } = use(ScreenServicesContext)
  const settings = useService(MemberSettingService)
  const { accepted, ftp, replacementWorkout, progressionLevels } = viewModel.state
  const { hasIncreasedFtp } = viewModel
  const [isLoading, setLoading] = useState(hasIncreasedFtp)
  const workoutName = useWorkout(replacementWorkout?.workoutId ?? 0)?.name ?? replacementWorkout?.name ?? ''
  const ftpInForce = accepted ? ftp.suggested : ftp.current
  const { heading, firstBullet, thirdBullet, acceptLabel } = ftpChangeResultTexts(accepted ? ftp.changeType : 'rejected', ftpInForce)
  const goOn = () => {
    settings
      .addOrUpdate(MemberSettingKey.CareerShowProgressionsPostRampTestIntro, false, { sync: true })
      .catch((error) => logger('AiFtp').logWithIndexing("The end of the introduction to levels can't be stored:", error))
    viewModel.continue()
  }
  return (
    <StepPage width={1100} heading={heading}>
      <Halves>
        <List>
          <Item>{firstBullet}</Item>
          {replacementWorkout && (
            <Item>
              <ReplacementWorkoutNotice name={workoutName} />
            </Item>
          )}
          <Item>{thirdBullet}</Item>
        </List>
        <div>
          <ProgressionLevelsPanel
            projectedProgressionLevels={progressionLevels}
            showInitial={hasIncreasedFtp}
            isLoading={isLoading}
            onLoaded={() => setLoading(false)}
            showCurrentLevelLines={false}
            ftpValue={ftpInForce}
          />
        </div>
      </Halves>
      <Button level="large" stretch="fullWidth" isLoading={isLoading} onClick={goOn} style={{ maxWidth: 500 }}>
        {acceptLabel}
      </Button>
      {replacementWorkout && (
        <div style={{ marginTop: 28 }}>
          <WorkoutLink
            text={messages.load}
            workoutId={replacementWorkout.workoutId}
            name={workoutName}
            plannedActivityId={replacementWorkout.activityId}
            onLoad={() => viewModel.continue()}
          />
        </div>
      )}
      <DebugBar
        of={viewModel}
        actions={{
          'Toggle Loading': () => setLoading(!isLoading),
          'FTP Decrease': () => viewModel.admin_debugChange(ftpChange(200, 195, AiFtpModelVersion.None)),
          'FTP No Change': () => viewModel.admin_debugChange(ftpChange(200, 200, AiFtpModelVersion.None)),
          'FTP Increase': () => viewModel.admin_debugChange(ftpChange(200, 205, AiFtpModelVersion.None)),
          'Rejected AI FTP': () => viewModel.admin_debugChange(ftpChange(200, 195, AiFtpModelVersion.None), false),
          'Toggle Replacement Workout': () =>
            viewModel.admin_toggle_HasReplacementWorkout(
              replacementWorkout ? null : { workoutId: defaultReplacementWorkout, name: 'Replacement Workout', activityId: null },
            ),
        }}
      />
    </StepPage>
  )
})

const Item = ({ children }: { children: ReactNode }) => (
  <li>
    <Paragraph>{children}</Paragraph>
  </li>
)

const Halves = kitElement('div')({
  display: 'grid',
  gridTemplateColumns: 'repeat(auto-fit, minmax(min(380px, 100%), 1fr))',
  gap: '32px clamp(24px, 5vw, 100px)',
  width: '100%',
  marginBlock: '24px 40px',
  textAlign: 'start',
  '& > *': { minWidth: 0 },
})

const List = kitElement('ol')({
  display: 'flex',
  flexDirection: 'column',
  gap: 20,
  margin: 0,
  padding: 0,
  listStyle: 'none',
  counterReset: 'item',
  '& > li': { display: 'grid', gridTemplateColumns: 'auto 1fr', gap: 24, counterIncrement: 'item' },
  '& > li::before': {
    content: 'counter(item) "."',
    color: 'white',
    font: `bold 1.8rem/2.4rem ${fontFamily}`,
    fontVariantNumeric: 'tabular-nums',
  },
})
