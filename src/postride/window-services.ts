import { AiFtpDetectionEndpoint } from '../api/endpoints/ai-ftp-detection'
import { SurveyResponsesEndpoint } from '../api/endpoints/surveys'
import { RequestSender } from '../api/request-sender'
import { MessageBus } from '../core/bus/message-bus'
import { logger } from '../core/logging/tagged-logger'
import { derived, one, token } from '../core/services'
import { CyclingProgressionLevelService } from '../domain/progression/levels'
import { PostWorkoutProgressionLevelChangeService } from '../domain/progression/projected-changes'
import { RideClassificationService } from '../domain/rides/survey/classification'
import { SurveyResponseService } from '../domain/rides/survey/survey-response'
import { WorkoutStore } from '../domain/workouts/stores'
import { WorkoutLevelService } from '../domain/workouts/workout-levels'
import { MemberService } from '../members/member-service'
import { MemberSettingService } from '../members/member-settings'
import { ISyncService } from '../members/sync-requests'
import { AppDbContext } from '../planning/context'
import type { PlannedActivityRevealer } from '../planning/scheduling/revealer'
import { AiFtpService } from './ai-ftp/service'
import { PostWorkoutServices } from './flow'
import { RideResults } from './ride-result'

/** Registers the services for the screens after a ride in the main window's container. */
export const postride = [
  one(AiFtpService, [
    AiFtpDetectionEndpoint,
    MemberService,
    AppDbContext,
    token<PlannedActivityRevealer>('ActivityReplacer'),
    RequestSender,
    logger('AiFtpService'),
  ]),
  one(RideResults, [
    WorkoutStore,
    WorkoutLevelService,
    MemberService,
    derived(AiFtpService, (aiFtp) => (ride) => aiFtp.postWorkoutDetectionCheck(ride)),
    logger('RideResults'),
  ]),
  one(PostWorkoutServices, [
    MemberService,
    MemberSettingService,
    ISyncService,
    RideClassificationService,
    SurveyResponseService,
    RideResults,
    CyclingProgressionLevelService,
    PostWorkoutProgressionLevelChangeService,
    WorkoutStore,
    SurveyResponsesEndpoint,
    MessageBus,
    logger('PostWorkoutFlow'),
  ]),
]
