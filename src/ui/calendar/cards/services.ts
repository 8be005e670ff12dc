import { DesktopLinkProvider } from '../../../api/links'
import { OnlineService } from '../../../api/online'
import { FileSystem } from '../../../core/files/file-system'
import { logger } from '../../../core/logging/tagged-logger'
import { one } from '../../../core/services'
import { MemberService } from '../../../members/member-service'
import { AppDbContext } from '../../../planning/context'
import { PlannedActivityService } from '../../../planning/planned-activities'
import { CalendarSchedulingService } from '../../../planning/scheduling/calendar-scheduling-service'
import { ModalStore } from '../../kit/modal/modal-store'
import { PlanAdaptationsStore } from '../../planning/adaptations/store'
import { PlannedMoves } from '../../planning/moves'
import { RideTypeChanges } from '../../planning/schedule/ride-type'
import { AnalyticsService } from '../../shell/analytics'
import { CalendarDeletions } from '../deletion'
import { ActivityStore } from '../edits'
import { ActivityCards } from './card-context'
import { CopyActivityStore } from './copy-mode'
import { ItemActions } from './item-actions'
import { ActivityPictures } from './pictures'

/** Services that the cards of workouts and activities need, for the window's service container. */
export const cards = [
  one(ActivityPictures, [FileSystem, MemberService, DesktopLinkProvider, logger('ActivityPictures')]),
  one(CopyActivityStore, [AppDbContext, CalendarSchedulingService, PlanAdaptationsStore, MemberService]),
  one(PlannedMoves, [AppDbContext, MemberService, CalendarSchedulingService, PlanAdaptationsStore]),
  one(ItemActions, [
    CalendarSchedulingService,
    PlannedMoves,
    RideTypeChanges,
    CalendarDeletions,
    ActivityStore,
    ModalStore,
    AnalyticsService,
  ]),
  one(ActivityCards, [MemberService, AppDbContext, PlannedActivityService, OnlineService]),
]
