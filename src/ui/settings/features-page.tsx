import { observer } from 'mobx-react-lite'
import { MemberRole } from '../../enums/member'
import { translate } from '../../members/locale/catalog'
import { MemberSettingKey } from '../../members/setting-keys'
import { RoleGate, useMemberSetting } from '../shell/hooks'
import { messages } from './messages'
import { SettingsSection, ToggleRow } from './rows'

/** What a member may do without. Empty for those who have nothing to choose. */
export const FeaturesSettingsPage = () => (
  <RoleGate roles={MemberRole.MotivationSurvey}>
    <MotivationSurvey />
  </RoleGate>
)

const MotivationSurvey = observer(() => {
  const [isAsked, changeAsked] = useMemberSetting(MemberSettingKey.ShowMotivationSurvey)
  // The answers serve the adaptation of plans.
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
