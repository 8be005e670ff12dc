import { AiFtpDetectionEndpoint } from '../api/endpoints/ai-ftp-detection'
import { RequestSender } from '../api/request-sender'
import { logger } from '../core/logging/tagged-logger'
import { one, token } from '../core/services'
import { MemberService } from '../members/member-service'
import { AppDbContext } from '../planning/context'
import type { PlannedActivityRevealer } from '../planning/scheduling/revealer'
import { AiFtpService } from './ai-ftp/service'

/** For the main window. */
export const postride = [
  one(AiFtpService, [
    AiFtpDetectionEndpoint,
    MemberService,
    AppDbContext,
    token<PlannedActivityRevealer>('ActivityReplacer'),
    RequestSender,
    logger('AiFtpService'),
  ]),
]
