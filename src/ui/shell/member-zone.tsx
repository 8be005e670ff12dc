import { IANAZone } from 'luxon'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { MemberService } from '../../members/member-service'
import { ZoneTheme } from '../kit/theme/theme-provider'
import { useService } from './use-view-model'

/** Uses the member's time zone for dates, so that "today" is the same as in the calendar while the member travels. */
export const InMemberZone = observer(({ children }: { children: ReactNode }) => (
  <ZoneTheme zone={IANAZone.create(useService(MemberService).timezoneId)}>{children}</ZoneTheme>
))
