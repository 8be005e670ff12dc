import { observer } from 'mobx-react-lite'
import { MemberRole } from '../../enums/member'
import { translate } from '../../members/locale/catalog'
import { MemberSettingKey } from '../../members/setting-keys'
import { RoleGate, useMemberSetting } from '../shell/hooks'
import { messages } from './messages'
import { SettingsSection, ToggleRow } from './rows'

/** Settings page for optional features. It's empty for members who have none. */
export const FeaturesSettingsPage = () => (
  <RoleGate roles={MemberRole.MotivationSurvey}>
    <MotivationSurvey />
  </RoleGate>
)

const MotivationSurvey = observer(() => {
  const [isAsked, changeAsked] = useMemberSetting(MemberSettingKey.ShowMotivationSurvey)
  // Whether the member's training plan may be adapted. Only then are the answers about the motivation used.
  const [canAdapt] = useMemberSetting(MemberSettingKey.ShowAdaptPlan)
  return (
    <SettingsSection heading={translate(messages.motivationSurvey)} text={translate(messages.motivationSurveyText)}>
      <ToggleRow
        id="enable-motivation-survey"
        testId="motivationSurveyToggle"
        label={translate(messages.enableMotivationSurvey)}
        isOn={isAsked && canAdapt}
        isDisabled={!canAdapt}
        onChange={() => void changeAsked(!isAsked)}
      />
    </SettingsSection>
  )
})
