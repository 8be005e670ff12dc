import { observer } from 'mobx-react-lite'
import { translate } from '../../members/locale/catalog'
import { MemberSettingKey } from '../../members/setting-keys'
import { useMemberSetting } from '../shell/hooks'
import { messages } from './messages'
import { SettingsSection, ToggleRow } from './rows'

/** What a member may do without. */
export const FeaturesSettingsPage = observer(() => {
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
