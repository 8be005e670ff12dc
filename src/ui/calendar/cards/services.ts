import { DesktopLinkProvider } from '../../../api/links'
import { OnlineService } from '../../../api/online'
import { FileSystem } from '../../../core/files/file-system'
import { logger } from '../../../core/logging/tagged-logger'
import { one } from '../../../core/services'
import { MemberService } from '../../../members/member-service'
import { AppDbContext } from '../../../planning/context'
import { PlannedActivityService } from '../../../planning/planned-activities'
import { ActivityCards } from './card-context'
import { ActivityPictures } from './pictures'

/** What the cards of a member's training ask. */
export const cards = [
  one(ActivityPictures, [FileSystem, MemberService, DesktopLinkProvider, logger('ActivityPictures')]),
  one(ActivityCards, [MemberService, AppDbContext, PlannedActivityService, OnlineService]),
]
