import { IANAZone } from 'luxon'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { MemberService } from '../../members/member-service'
import { ZoneTheme } from '../kit/theme/theme-provider'
import { useService } from './use-view-model'

/** Whoever travels goes on writing dates as at home, and has the same today there as in the calendar. */
export const InMemberZone = observer(({ children }: { children: ReactNode }) => (
  <ZoneTheme zone={IANAZone.create(useService(MemberService).timezoneId)}>{children}</ZoneTheme>
))
