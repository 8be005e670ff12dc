import type { ReactNode } from 'react'
import { ready, type Service } from '../../core/services'
import { trainingZones } from '../../domain/progression/zone-levels'
import type { MemberRole } from '../../enums/member'
import { MemberRoles } from '../../members/member'
import { MemberService } from '../../members/member-service'
import { AppDbContext } from '../../planning/context'
import { SyncServiceProxy } from '../../sync/service/sync-service-proxy'
import { kitElement } from '../kit/kit-element'
import { SurfaceTheme } from '../kit/theme/theme-provider'
import { colorPalette, ThemeMode } from '../kit/tokens'
import { standIn, WithDevices } from '../settings/devices/test-devices'

interface AfterRideProps {
  width?: number
  height?: number
  roles?: readonly MemberRole[]
  /** The zones that the member has levels in. */
  zones?: readonly number[]
  services?: readonly Service[]
  children: ReactNode
}

/** For scenes and tests: what stands over the player after a ride, which is dark in either theme. */
export function AfterRide({ width = 960, height = 608, roles = [], zones = trainingZones, services = [], children }: AfterRideProps) {
  const own = [
    standIn(MemberService, { current: null, roles: new MemberRoles(roles) }),
    ready({ progressions: { toArrayAsync: async () => zones.map((id) => ({ id })) } } as unknown as AppDbContext, AppDbContext),
    standIn(SyncServiceProxy, { isFullSyncInProgress: false } as object),
  ]
  return (
    <WithDevices services={[...own, ...services]}>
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
  margin: -24,
  background: colorPalette.black,
  // The gallery's stage is as wide as its page, which may be a phone's.
  'main:has(&)': { minWidth: 'max-content' },
})
