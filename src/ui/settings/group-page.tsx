/*
 * Ties each row to one member setting through a pair of value and setter from `useMemberSetting`.
 * A change is passed to its setter at once, without a save button, and the row shows what the
 * setting then holds. The settings don't depend on each other, and none is disabled during a group
 * ride.
 */
import { observer } from 'mobx-react-lite'
import { translate } from '../../members/locale/catalog'
import { type GroupNameDisplay, type GroupPowerDisplay, MemberSettingKey } from '../../members/setting-keys'
import { useMemberSetting } from '../shell/hooks'
import { messages } from './messages'
import { ChoiceRow, SettingsSection, ToggleRow } from './rows'

/** Settings page for what other riders in a group workout see of the member. */
export const GroupWorkoutSettingsPage = observer(() => {
  // The `value` of a choice is what gets stored, for example 'firstName'. Renaming one here would
  // leave members who have the old value without a selected choice.
  const [name, changeName] = useMemberSetting(MemberSettingKey.GroupNameDisplay)
  // Separate from `PowerDisplayMode` on the general page, although both rows have the same label:
  // that one is about the member's own player.
  const [power, changePower] = useMemberSetting(MemberSettingKey.GroupPowerDisplay)
  // Likewise separate from `ShowHeartRateInPlayer`. Members can see their heart rate in the player
  // without sharing it, or the other way round.
  const [isHeartRateShared, shareHeartRate] = useMemberSetting(MemberSettingKey.GroupShareHeartRate)
  const [isCadenceShared, shareCadence] = useMemberSetting(MemberSettingKey.GroupShareCadence)
  const [isFtpShared, shareFtp] = useMemberSetting(MemberSettingKey.GroupShareLiveFtp)
  return (
    <SettingsSection heading={translate(messages.sharedData)} text={translate(messages.sharedDataText)}>
      <ChoiceRow<GroupNameDisplay>
        id="name-display"
        label={translate(messages.nameDisplay)}
        choices={[
          { id: 'name_username', label: translate(messages.username), value: 'username' },
          { id: 'name_firstName', label: translate(messages.firstName), value: 'firstName' },
        ]}
        chosen={name as GroupNameDisplay}
        onChange={(chosen) => void changeName(chosen)}
      />
      <ChoiceRow<GroupPowerDisplay>
        id="group-power-display"
        label={translate(messages.powerDisplay)}
        choices={[
          { id: 'power_wattage', label: translate(messages.wattage), value: 'wattage' },
          { id: 'power_percentage', label: translate(messages.percentOfFtp), value: 'percentage' },
        ]}
        chosen={power as GroupPowerDisplay}
        onChange={(chosen) => void changePower(chosen)}
      />
      <ToggleRow
        id="show-heart"
        testId="showHeartRateToggle"
        label={translate(messages.showHeartRate)}
        isOn={isHeartRateShared}
        onChange={(isOn) => void shareHeartRate(isOn)}
      />
      <ToggleRow
        id="show-cadence"
        testId="showCadenceToggle"
        label={translate(messages.showCadence)}
        isOn={isCadenceShared}
        onChange={(isOn) => void shareCadence(isOn)}
      />
      <ToggleRow
        id="live-ftp"
        testId="showLiveFtpToggle"
        label={translate(messages.liveFtp)}
        detail={translate(messages.rampTestOnly)}
        isOn={isFtpShared}
        onChange={(isOn) => void shareFtp(isOn)}
      />
    </SettingsSection>
  )
})
