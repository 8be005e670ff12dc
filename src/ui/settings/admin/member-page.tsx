/*
 * Renders the settings page from tables: hiddenHere and flags become switches, and resets becomes
 * sections with buttons. Each switch reads its value while rendering and writes a boolean back,
 * inverted where the stored setting means hidden or seen. The settings in hiddenHere go through
 * MemberService, the others through useMemberSetting or MemberSettingService. Reset buttons write
 * a fixed value and report the outcome as a notice, whereas the switches start their write without
 * waiting for it.
 */
import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { describeErrorMessage } from '../../../core/logging/errors'
import type { DeprecatedNonSyncedMemberSettingsBag } from '../../../db/tables/member'
import { MemberService } from '../../../members/member-service'
import { MemberSettingService } from '../../../members/member-settings'
import { MemberSettingKey as Key, TrainingPreference } from '../../../members/setting-keys'
import { INotices } from '../../../planning/scheduling/calendar-writer'
import { Button } from '../../kit/buttons'
import { kitElement } from '../../kit/kit-element'
import { BasicModalContent } from '../../kit/modal/modal-content'
import { modalStore } from '../../kit/modal/modal-store'
import { Heading, Label, Paragraph } from '../../kit/text'
import { useMemberSetting } from '../../shell/hooks'
import { useService } from '../../shell/use-view-model'
import { ChoiceRow, SettingsSection, ToggleRow } from '../rows'
import { Buttons, DevToolsButtons } from './dev-tools'

/** Settings page on which administrators make notices appear again that each member sees only once. */
export const MemberFlagsPage = () => (
  <>
    <SettingsSection heading="Member Settings" text="These settings control the settings unique to each member account.">
      {hiddenHere.map((flag) => (
        <FlagOfComputer key={flag.id} {...flag} />
      ))}
      {flags.map((flag) => (
        <Flag key={flag.id} {...flag} />
      ))}
      <WayToTrain />
    </SettingsSection>
    {resets.map(({ heading, buttons }) => (
      <SettingsSection key={heading} heading={heading}>
        {heading === decayCheck && <LastDecay />}
        <ButtonsBelow>
          {buttons.map((button) => (
            <ResetButton key={button.testId} {...button} />
          ))}
        </ButtonsBelow>
      </SettingsSection>
    ))}
    <SettingsSection heading="Open Onboarding FTP Prediction Modal">
      <DetectedFtpButton />
    </SettingsSection>
    <SettingsSection heading="Miscellaneous">
      <Paragraph>Open Dev Tools</Paragraph>
      <DevToolsButtons />
    </SettingsSection>
  </>
)

/**
 * Everything except name is spread into ToggleRow, and id also serves as React key and test id.
 * The type of name admits just the keys that start with hide, because FlagOfComputer inverts the
 * value.
 */
interface FlagOfComputerProps {
  id: string
  label: string
  detail?: string
  /** Name of a setting that hides a notice. The switch shows the opposite: it's on while the notice is shown. */
  name: keyof DeprecatedNonSyncedMemberSettingsBag & `hide${string}`
}

const hiddenHere: readonly FlagOfComputerProps[] = [
  { id: 'group-workout-banner', label: 'Group Workout Banner Announcement', name: 'hideGroupWorkoutBanner' },
  { id: 'group-workout-guide', label: 'Group Workout Player Guide', name: 'hideGroupWorkoutGuide' },
  {
    id: 'group-rider-admin-data',
    label: 'Group Rider Card Admin Data',
    detail: 'Shows admin rider data: app version, photon #, etc.',
    name: 'hideGroupWorkoutAppVersion',
  },
]

interface FlagProps {
  id: string
  label: string
  name: Key
  /** The setting is true once the member has seen the notice. The switch shows the opposite. */
  isSeen?: boolean
}

/**
 * An entry without isSeen shows and stores the setting as it is. The two entries with isSeen name
 * settings that say the member has viewed something, so their switch is inverted.
 */
const flags: readonly FlagProps[] = [
  { id: 'getting-started-nav-link', label: 'Getting Started Nav Link', name: Key.ShowOnboardingNotification },
  { id: 'show-progressions-chart-intro', label: 'Show Progressions Chart Intro', name: Key.CareerShowProgressionsIntro },
  {
    id: 'show-progressions-chart-post-ramp-test',
    label: 'Show Progressions Chart Intro - Post Ramp Test',
    name: Key.CareerShowProgressionsPostRampTestIntro,
  },
  { id: 'show-pedalpick-intro', label: 'Show Pedalpick Intro', name: Key.PedalpickShowIntro },
  {
    id: 'adaptations-pending-pill-notification-tooltip',
    label: 'Adaptations Pending Pill Notification Tooltip',
    name: Key.ShowAdaptationsPendingTooltipIntro,
  },
  { id: 'show-workout-alternates-guide', label: 'Show Workout Alternates Guide', name: Key.ShowAlternatesGuide },
  { id: 'show-ride-analysis-guide', label: 'Show Ride Analysis Guide', name: Key.ShowRideAnalysisGuide },
  { id: 'show-calendar-intro', label: 'Show Calendar Intro Modal', name: Key.CalendarShowIntro },
  {
    id: 'show-right-click-education',
    label: 'Show Right-Click Education Pop-Up',
    name: Key.HasViewedAppRightClickEducation,
    isSeen: true,
  },
  { id: 'show-pb-schedule-intro', label: 'Show PB Schedule Intro Modal', name: Key.hasViewedScheduleEducation, isSeen: true },
  { id: 'has-internal-activity', label: 'Has Completed a GF Internal Activity', name: Key.HasInternalActivity },
]

/**
 * Just an exact true counts as hidden, so with no current member, no settings or no stored value
 * the switch is on. A click writes the opposite of what was rendered: a hidden notice has isHidden
 * true, so its switch is off and the click stores false.
 */
const FlagOfComputer = observer(({ name, ...texts }: FlagOfComputerProps) => {
  const members = useService(MemberService)
  const isHidden = members.current?.memberSettings?.[name] === true
  const change = () => void members.deprecatedUpdateNonSyncedMemberSetting(name, !isHidden)
  return <ToggleRow {...texts} testId={texts.id} isOn={!isHidden} onChange={change} />
})

/**
 * Comparing with isSeen inverts the value in both directions. With isSeen, a stored true gives
 * true !== true, so the switch is off, and turning it on stores true !== true, which is false. A
 * missing value counts as false: the switch is then off without isSeen and on with it.
 */
const Flag = observer(({ name, isSeen = false, ...texts }: FlagProps) => {
  const [value, change] = useMemberSetting(name)
  return <ToggleRow {...texts} testId={texts.id} isOn={(value === true) !== isSeen} onChange={(isOn) => void change(isOn !== isSeen)} />
})

const WayToTrain = observer(() => {
  const [way, changeWay] = useMemberSetting(Key.HowWouldYouLikeToTrain)
  const [, changeSkipsPlan] = useMemberSetting(Key.GettingStartedSkipTrainingPlan)
  const { PlanAdaptation, TrainingPlan, Pedalpick } = TrainingPreference
  const choose = (chosen: TrainingPreference | null) => {
    void changeWay(chosen)
    // A choice other than Pedalpick, None included, also sets GettingStartedSkipTrainingPlan to
    // false; choosing Pedalpick leaves that setting as it is. Neither write waits for the other.
    if (chosen !== Pedalpick) void changeSkipsPlan(false)
  }
  return (
    <ChoiceRow<TrainingPreference | null>
      id="how-would-you-like-to-train"
      label="How Would You Like To Train"
      choices={[
        { id: 'train-plan-adaptation', label: 'Plan Adaptation', value: PlanAdaptation },
        { id: 'train-training-plan', label: 'Training Plan', value: TrainingPlan },
        { id: 'train-pedalpick', label: 'Pedalpick', value: Pedalpick },
        { id: 'train-none', label: 'None', value: null },
      ]}
      chosen={way}
      onChange={choose}
    />
  )
})

interface ResetButtonProps {
  testId: string
  text: string
  name: Key
  to: null | false
  /** Text that confirms the reset to the administrator. */
  done: string
}

/**
 * Doubles as a heading and as the mark by which MemberFlagsPage finds the section that shows
 * LastDecay. Sharing the constant keeps the two equal when the text changes.
 */
const decayCheck = 'Reset Rider Level Decay Check'

/**
 * Each entry becomes a section with its heading as React key, so headings mustn't repeat.
 * NeedsAdaptation is reset to false, the other settings to null.
 */
const resets: readonly { heading: string; buttons: readonly ResetButtonProps[] }[] = [
  {
    heading: 'FTP Estimate',
    buttons: [
      {
        testId: 'clearFtpEstimateViewed',
        text: 'Clear Education Viewed',
        name: Key.FtpDetectionViewed,
        to: null,
        done: 'Successfully Cleared FTP Estimate Viewed',
      },
    ],
  },
  {
    heading: 'Plan Adaptation',
    buttons: [
      {
        testId: 'clearDismissAdaptDateButton',
        text: 'Clear Dismiss Adapt Date',
        name: Key.DismissAdaptPlan,
        to: null,
        done: 'Successfully Cleared Dismiss Adapt Date',
      },
      {
        testId: 'clearForceAdaptationButton',
        text: 'Clear Force Adaptation',
        name: Key.NeedsAdaptation,
        to: false,
        done: 'Successfully Cleared Force Adaptation',
      },
    ],
  },
  {
    heading: 'Post Workout Surveys',
    buttons: [
      {
        testId: 'clearDismissSurvey',
        text: 'Clear Dismiss Survey',
        name: Key.DismissSurvey,
        to: null,
        done: 'Successfully Cleared Dismiss Survey',
      },
    ],
  },
  {
    heading: decayCheck,
    buttons: [
      {
        testId: 'clearDecayCheck',
        text: 'Reset Decay Check',
        name: Key.LastProgressionDecay,
        to: null,
        done: 'Successfully Reset Rider Level Decay Check',
      },
    ],
  },
]

const ResetButton = ({ testId, text, name, to, done }: ResetButtonProps) => {
  const settings = useService(MemberSettingService)
  const notices = useService(INotices)
  const reset = async () => {
    try {
      // Waiting here holds the success notice back until the write has finished, and makes a
      // rejected write end in the catch block.
      await settings.addOrUpdate(name, to)
      notices.show('create success', { type: 'success', text: done, onClose: notices.hide })
    } catch (error) {
      // The error isn't thrown again, so a failed write doesn't reject the promise of reset, which
      // the click handler drops.
      notices.show('create failed', { type: 'error', text: `Not stored: ${describeErrorMessage(error)}`, onClose: notices.hide })
    }
  }
  return (
    <Button variant="secondary" data-testid={testId} onClick={() => void reset()}>
      {text}
    </Button>
  )
}

/**
 * Renders nothing while no decay is stored, which is the state that the reset button below it asks
 * for by storing null. The time is shown in the zone of the member, which may differ from that of
 * the computer.
 */
const LastDecay = observer(() => {
  const [last] = useMemberSetting(Key.LastProgressionDecay)
  const { timezoneId: zone } = useService(MemberService)
  return last && <Paragraph level="small">{DateTime.fromISO(last, { zone }).toFormat('MMMM d, yyyy h:mm:ss')}</Paragraph>
})

const DetectedFtpButton = () => (
  <ButtonsBelow>
    <Button variant="secondary" onClick={() => modalStore.openModal({ component: DetectedFtpPreview })}>
      Open Onboarding AiFTP Modal
    </Button>
  </ButtonsBelow>
)

/** Preview of the dialog that tells new members the FTP which was detected in their imported rides. Its buttons only close it. */
const DetectedFtpPreview = () => {
  // The preview reads no member data: 158 is fixed text in both places, and accepting or declining
  // just calls closeModal, so no FTP is stored. closeModal is taken off the store and must work
  // without `this`.
  const { closeModal: onClick } = modalStore
  return (
    <BasicModalContent
      preComponent={<Label>Beta</Label>}
      title="FTP Detected"
      primaryButton={{ content: 'Accept FTP', onClick }}
      secondaryButton={{ content: 'Decline FTP', onClick }}
      tertiaryButton={{ content: 'Learn More', onClick: () => {} }}
    >
      <Heading level={1} tag="p" style={{ marginTop: 8 }}>
        158
      </Heading>
      <Heading level={6} tag="p" style={{ marginBlock: 8 }}>
        We’ve detected your FTP from your recent cycling.
      </Heading>
      <Paragraph>
        We analyzed the cycling activities that you synced from other fitness platforms, and your detected FTP is 158. Accept it to make it
        the initial benchmark for your training.
      </Paragraph>
    </BasicModalContent>
  )
}

/**
 * Assigned after the components that use it, which works because they read it when they render,
 * and by then the whole module has been evaluated.
 */
const ButtonsBelow = kitElement(Buttons)({ marginTop: 12 })
