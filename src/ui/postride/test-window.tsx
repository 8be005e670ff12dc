import type { DateTime } from 'luxon'
import type { ReactNode } from 'react'
import { DesktopLinkProvider } from '../../api/links'
import { ready, type Service } from '../../core/services'
import { trainingZones } from '../../domain/progression/zone-levels'
import { WorkoutStore } from '../../domain/workouts/stores'
import type { MemberRole } from '../../enums/member'
import { MemberRoles } from '../../members/member'
import { MemberService } from '../../members/member-service'
import { MemberSettingService } from '../../members/member-settings'
import { AppDbContext } from '../../planning/context'
import { SyncServiceProxy } from '../../sync/service/sync-service-proxy'
import { kitElement } from '../kit/kit-element'
import { scenePoints } from '../kit/scene-points'
import { SurfaceTheme } from '../kit/theme/theme-provider'
import { colorPalette, ThemeMode } from '../kit/tokens'
import { standIn, WithDevices } from '../settings/devices/test-devices'

const workout = { name: 'Pettit', points: scenePoints }

interface AfterRideProps {
  width?: number
  height?: number
  roles?: readonly MemberRole[]
  /** Ids of the training zones in which the simulated member has a level. */
  zones?: readonly number[]
  /** Replaces or adds services. */
  services?: readonly Service[]
  /** Day until which the simulated member has put off the offer of a new FTP. */
  aiFtpDelay?: DateTime | null
  children: ReactNode
}

/** Returns stubs for the services that the screens after a ride need. */
export const servicesAfterRide = ({
  roles = [],
  zones = trainingZones,
  aiFtpDelay = null,
}: Pick<AfterRideProps, 'roles' | 'zones' | 'aiFtpDelay'> = {}): Service[] => [
  standIn(MemberService, { current: null, roles: new MemberRoles(roles), timezoneId: 'Europe/Berlin' }),
  standIn(MemberSettingService, { value: () => aiFtpDelay, updated: () => null, addOrUpdate: async () => {} } as object),
  standIn(WorkoutStore, { get: () => null, fetchById: async () => workout, getOrFetch: () => workout } as object),
  standIn(DesktopLinkProvider, {
    aiFtpUrl: () => 'https://help.example/ai-ftp',
    articleUrl: (path: string) => `https://blog.example/${path}`,
  }),
  ready({ progressions: { toArrayAsync: async () => zones.map((id) => ({ id })) } } as unknown as AppDbContext, AppDbContext),
  standIn(SyncServiceProxy, { isFullSyncInProgress: false } as object),
]

/** Dark frame in which sample screens and tests show the screens after a ride. It's the same in both themes. */
export function AfterRide({ width = 960, height = 608, services = [], children, ...member }: AfterRideProps) {
  const own = servicesAfterRide(member)
  return (
    <WithDevices services={[...own.filter(({ token }) => !services.some((service) => service.token === token)), ...services]}>
      <SurfaceTheme mode={ThemeMode.Dark}>
        <Window style={{ width, height }}>{children}</Window>
      </SurfaceTheme>
    </WithDevices>
  )
}

const Window = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  // Adds space below, as some sample screens show several simulated windows.
  margin: '-24px -24px 40px',
  background: colorPalette.black,
  // Makes the page around this sample screen at least as wide as the simulated window, which would stick out in a narrow browser.
  'main:has(&)': { minWidth: 'max-content' },
})
