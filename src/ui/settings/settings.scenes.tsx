import { when } from 'mobx'
import { MemberRole } from '../../enums/member'
import { SettingsOverlay } from './overlay'
import { testSettings, WithSettings } from './test-settings'

const admin = () => testSettings({ roles: [MemberRole.Admin] })

export const General = () => (
  <WithSettings given={admin()} open={(navigation) => navigation.openSettings()}>
    <SettingsOverlay />
  </WithSettings>
)

/** Everything that the page can have to say. */
export const WithFaults = () => (
  <WithSettings
    given={testSettings({ hasInstructions: false })}
    open={(navigation, store) => {
      navigation.openSettings()
      void when(() => store.isBluetoothKnown).then(() => store.updateDisableBluetooth(true))
      store.updateModel('wheelCircumference', 899)
      void store.saveWheelCircumference()
    }}
  >
    <SettingsOverlay />
  </WithSettings>
)

export const German = WithFaults
