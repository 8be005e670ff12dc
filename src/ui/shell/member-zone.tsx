import { IANAZone } from 'luxon'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { MemberService } from '../../members/member-service'
import { ZoneTheme } from '../kit/theme/theme-provider'
import { useService } from './use-view-model'

/** Uses the time zone from the member's profile for all dates. While the member travels, "today" is then the same as in the calendar. */
export const InMemberZone = observer(({ children }: { children: ReactNode }) => (
  <ZoneTheme zone={IANAZone.create(useService(MemberService).timezoneId)}>{children}</ZoneTheme>
))
