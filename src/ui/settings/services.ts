import { MessageBus } from '../../core/bus/message-bus'
import { logger } from '../../core/logging/tagged-logger'
import { one } from '../../core/services'
import { GlobalSettingRepository } from '../../members/global-settings'
import { MemberService } from '../../members/member-service'
import { SettingsNavigation } from './navigation'
import { SettingsStore } from './settings-store'

export const settings = [
  one(SettingsNavigation, []),
  one(SettingsStore, [MemberService, GlobalSettingRepository, MessageBus, logger('SettingsStore')]),
]
