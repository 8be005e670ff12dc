import { when } from 'mobx'
import { MemberRole } from '../../enums/member'
import { kitElement } from '../kit/kit-element'
import { FeaturesSettingsPage } from './features-page'
import { GeneralSettingsPage } from './general-page'
import { GroupWorkoutSettingsPage } from './group-page'
import { type SettingsNavigation, SettingsPage } from './navigation'
import { RestartNotice } from './notification'
import { SettingsOverlay } from './overlay'
import type { SettingsStore } from './settings-store'
import { KeyboardShortcutsPage } from './shortcuts-page'
import { testSettings, WithSettings } from './test-settings'

export const General = () => (
  <WithSettings given={testSettings({ roles: [MemberRole.Admin] })} open={(navigation) => navigation.openSettings()}>
    <SettingsOverlay />
  </WithSettings>
)

const withoutInstructions = () => testSettings({ hasInstructions: false, roles: [MemberRole.MotivationSurvey] })

function makeFaults(_: SettingsNavigation, store: SettingsStore) {
  void when(() => store.isBluetoothKnown).then(() => store.updateDisableBluetooth(true))
  store.updateModel('wheelCircumference', 899)
  void store.saveWheelCircumference()
}

/** The "General" page of the settings, with all notices and errors that it can show. */
export const WithFaults = () => (
  <WithSettings
    given={withoutInstructions()}
    open={(navigation, store) => {
      navigation.openSettings()
      makeFaults(navigation, store)
    }}
  >
    <SettingsOverlay />
  </WithSettings>
)

export const Shortcuts = () => (
  <WithSettings
    given={testSettings({ roles: [MemberRole.Employee] })}
    open={(navigation) => navigation.openSettings(SettingsPage.KeyboardShortcuts)}
  >
    <SettingsOverlay />
  </WithSettings>
)

export const GroupWorkouts = () => (
  <WithSettings open={(navigation) => navigation.openSettings(SettingsPage.GroupWorkouts)}>
    <SettingsOverlay />
  </WithSettings>
)

export const Features = () => (
  <WithSettings
    given={testSettings({ roles: [MemberRole.MotivationSurvey] })}
    open={(navigation) => navigation.openSettings(SettingsPage.Features)}
  >
    <SettingsOverlay />
  </WithSettings>
)

/** Frame as wide as a page of the settings. */
const PageWidth = kitElement('div')({ width: 444, maxWidth: '100%' })

export const German = () => (
  <WithSettings given={withoutInstructions()} open={makeFaults}>
    <PageWidth>
      <RestartNotice />
      <GeneralSettingsPage />
      <GroupWorkoutSettingsPage />
      <FeaturesSettingsPage />
      <KeyboardShortcutsPage />
    </PageWidth>
  </WithSettings>
)
