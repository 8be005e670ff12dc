/*
 * Builds the admin page as a column of sections behind a role gate. The tools in the column are
 * components wrapped in Section, an error boundary, so a service that can't be resolved costs one
 * section instead of the page. Tools that change a setting read it through a hook or service while
 * they render, and write the new value back on input.
 */
import { observer } from 'mobx-react-lite'
import { Component, type ReactNode } from 'react'
import { OnlineService } from '../../../api/online'
import { config } from '../../../core/config'
import { describeErrorMessage } from '../../../core/logging/errors'
import { RideOutcome } from '../../../domain/rides/survey/ride-outcome'
import { MemberRole } from '../../../enums/member'
import { TranslationService } from '../../../members/locale/language-services'
import { MemberSettingKey } from '../../../members/setting-keys'
import { Button } from '../../kit/buttons'
import { ErrorText } from '../../kit/fields/form/error-text'
import { Select } from '../../kit/fields/select/select'
import { Toggle } from '../../kit/fields/toggle'
import { kitElement } from '../../kit/kit-element'
import { openExternalUrl } from '../../kit/links'
import { modalStore } from '../../kit/modal/modal-store'
import { ScrollBox } from '../../kit/scroll-box'
import { Heading, HorizontalRule } from '../../kit/text'
import { RoleGate, useMemberSetting } from '../../shell/hooks'
import { useService, withScopedContainer } from '../../shell/use-view-model'
import { Buttons, DevToolsButtons } from './dev-tools'
import { EndpointSection } from './endpoint-section'
import { HubTestPage } from './hub-test/page'
import { PostWorkoutTools } from './post-workout'
import { GroupWorkoutRooms } from './rooms'
import { UpdateBanner } from './update-banner'

/** Settings page with tools for administrators. Other members don't see it. */
export const AdminPage = () => (
  <RoleGate roles={MemberRole.Admin}>
    <AdminTools />
  </RoleGate>
)

/**
 * UpdateBanner stands outside ScrollBox, so it doesn't scroll away with the tools. The id
 * server-unavailable-label has to match aria-labelledby in ServerUnavailable, whose toggle takes
 * its accessible name from that heading.
 */
const AdminTools = withScopedContainer(() => (
  <>
    <UpdateBanner />
    <Rest>
      <ScrollBox>
        <Column>
          <Heading level={4} tag="h1">
            Admin Tools
          </Heading>
          <Section heading="Open Dev Tools">
            <DevToolsButtons hasWebView />
          </Section>
          <Section heading="Tools">
            <Tools />
          </Section>
          <Section heading="Endpoints">
            <EndpointSection />
          </Section>
          <Section heading="Post-ride workout classification">
            <ForcedClassification />
          </Section>
          <Section heading="Enable Server Unavailable Debug" id="server-unavailable-label">
            <ServerUnavailable />
          </Section>
          <Section heading="Post Workout Flow">
            <PostWorkoutTools />
          </Section>
          <Section heading="Group Workouts">
            <GroupWorkoutRooms />
          </Section>
        </Column>
      </ScrollBox>
    </Rest>
  </>
))

interface SectionProps {
  heading: string
  /** The id of the heading. */
  id?: string
  /**
   * Pass components rather than inline calls of hooks: React catches errors thrown while
   * components below Section render, not those from expressions that AdminTools evaluates itself,
   * from event handlers or from promises.
   */
  children: ReactNode
}

/** Error boundary around a section of the page. A section that fails to render shows its error, and the others still work. */
class Section extends Component<SectionProps, { failure?: string }> {
  /**
   * React calls this when a descendant throws while rendering, and merges the result into the
   * state. Nothing sets failure back, so the error stays until the section is mounted anew.
   */
  static getDerivedStateFromError = (error: unknown) => ({ failure: describeErrorMessage(error) })

  override state: { failure?: string } = {}

  override render() {
    const { heading, id, children } = this.props
    // Compared with undefined below, so that an error with an empty description still counts as a
    // failure. The heading stays outside the condition and remains visible.
    const { failure } = this.state
    return (
      <SectionBox>
        <HorizontalRule />
        <Heading level={6} tag="h2" id={id}>
          {heading}
        </Heading>
        {failure === undefined ? children : <ErrorText>{failure}</ErrorText>}
      </SectionBox>
    )
  }
}

const Tools = () => {
  const translation = useService(TranslationService)
  return (
    <Buttons>
      {config.designSystemAddress && (
        <Button variant="secondary" onClick={() => openExternalUrl(`${config.designSystemAddress}?globals=themeMode:dark`)}>
          Mosswhorl Design System
        </Button>
      )}
      <Button variant="secondary" onClick={() => void translation.resetLocale()}>
        Reset Locale
      </Button>
      <Button variant="secondary" onClick={() => modalStore.openModal({ component: HubTestPage })}>
        Open SignalR Test
      </Button>
    </Buttons>
  )
}

const { Pass, SuperPass, Struggle, CutShortPass, Fail } = RideOutcome

/**
 * -1 stands for no override, so the values of RideOutcome listed here must not be negative.
 */
const outcomes = [
  { value: -1, label: 'None' },
  { value: Pass, label: 'Pass' },
  { value: SuperPass, label: 'SuperPass' },
  { value: Struggle, label: 'Struggle' },
  { value: CutShortPass, label: 'CutShort' },
  { value: Fail, label: 'Fail' },
]

/** Drop-down list that makes the survey after each ride treat it as passed, failed and so on, whatever the ride was like. */
const ForcedClassification = observer(() => {
  // The setting holds null for None. `??` rather than `||` keeps a stored 0, which is Pass,
  // selected. On a choice, 0 fails the check chosen < 0 and is stored as 0, while -1 becomes null.
  const [forced, force] = useMemberSetting(MemberSettingKey.OverrideClassification)
  return (
    <Narrow>
      <Select
        id="select-post-ride-classification"
        aria-label="Post-ride workout classification"
        options={outcomes}
        value={forced ?? -1}
        onChange={(chosen) => void force(chosen < 0 ? null : chosen)}
      />
    </Narrow>
  )
})

/**
 * The toggle takes its position from the service: a click sends the opposite of the value last
 * rendered, and the observer renders again when the service changes it.
 */
const ServerUnavailable = observer(() => {
  const online = useService(OnlineService)
  const isOn = online.serverIsAvailableDebugEnabled
  return (
    <Toggle
      id="server-unavailable"
      aria-labelledby="server-unavailable-label"
      isChecked={isOn}
      onChange={() => online.setServerIsAvailableDebug(!isOn)}
    />
  )
})

/**
 * minHeight 0 lets this flex item become lower than its content, so that ScrollBox scrolls instead
 * of stretching the page.
 */
const Rest = kitElement('div')({ flex: 1, minHeight: 0 })
const Column = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 24, maxWidth: 1000, padding: 24 })
const SectionBox = kitElement('section')({ display: 'flex', flexDirection: 'column', gap: 12 })
const Narrow = kitElement('div')({ maxWidth: 320 })
