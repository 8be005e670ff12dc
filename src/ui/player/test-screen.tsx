import type { ReactNode } from 'react'
import { DesktopLinkProvider } from '../../api/links'
import { ready, type Service } from '../../core/services'
import { ControllerInputBridge } from '../../devices/model/controller-input-bridge'
import { DeviceConnectionStatus } from '../../devices/states'
import { MemberSettingService } from '../../members/member-settings'
import { memberSettingDefaults } from '../../members/setting-keys'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'
import { PostWorkoutServices } from '../../postride/flow'
import { flowServices } from '../../postride/test-flow'
import { kitElement } from '../kit/kit-element'
import { SurfaceTheme } from '../kit/theme/theme-provider'
import { ThemeMode } from '../kit/tokens'
import { PostWorkoutFlowBridge } from '../postride/provider'
import { standIn, strap, trainer, WithDevices } from '../settings/devices/test-devices'
import { SettingsNavigation } from '../settings/navigation'
import type { GroupRoom } from './group/room'
import { WorkoutPlayerProvider } from './provider'
import { WorkoutPlayerScreen } from './screen'

interface RideScreenProps {
  player: WorkoutPlayerViewModel
  /** The room of a group workout. */
  room?: GroupRoom
  width?: number
  height?: number
  devices?: Parameters<typeof WithDevices>[0]['devices']
  services?: readonly Service[]
  children?: ReactNode
}

const connected = () => [trainer(), strap('Strap 1201', DeviceConnectionStatus.Connected)]

/** The whole screen of the workout player for tests and sample screens, with stubs for the window's services. */
export function RideScreen({ player, room, width = 960, height = 640, devices = connected(), services = [], children }: RideScreenProps) {
  const settings = {
    value: (key: string) => memberSettingDefaults[key as keyof typeof memberSettingDefaults] ?? null,
    addOrUpdate: async () => {},
  } as unknown as MemberSettingService
  const own = [
    standIn(MemberSettingService, settings),
    standIn(ControllerInputBridge, { attach: () => () => {} }),
    standIn(SettingsNavigation, { openSettings() {} }),
    standIn(DesktopLinkProvider, { groupWorkoutSupportUrl: () => 'https://help.example/groups' }),
    ready(flowServices().services, PostWorkoutServices),
  ]
  return (
    <WithDevices
      devices={devices}
      services={[...own.filter(({ token }) => !services.some((service) => service.token === token)), ...services]}
    >
      <SurfaceTheme mode={ThemeMode.Dark}>
        <Window style={{ width, height }}>
          <WorkoutPlayerProvider controller={player} groupNetworkManager={room}>
            <PostWorkoutFlowBridge>{children ?? <WorkoutPlayerScreen />}</PostWorkoutFlowBridge>
          </WorkoutPlayerProvider>
        </Window>
      </SurfaceTheme>
    </WithDevices>
  )
}

const Window = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  margin: -24,
  // Makes the page around this sample screen at least as wide as the player, which would stick out of it in a narrow browser.
  'main:has(&)': { minWidth: 'max-content' },
})
