import { SignalREndpoint } from '../../api/endpoints/signalr'
import { ApiBaseUrlProvider } from '../../api/hosts'
import { MessageBus } from '../../core/bus/message-bus'
import { logger } from '../../core/logging/tagged-logger'
import { given, one } from '../../core/services'
import { GlobalSettingRepository } from '../../members/global-settings'
import { MemberService } from '../../members/member-service'
import { INotices } from '../../planning/scheduling/calendar-writer'
import { WebMessageBus } from '../../sync/hub'
import { SettingsNavigation } from './navigation'
import { SettingsStore } from './settings-store'

export const settings = [
  one(SettingsNavigation, []),
  one(SettingsStore, [MemberService, GlobalSettingRepository, MessageBus, INotices, logger('SettingsStore')]),
  // This service connects to the web service as soon as it's created. That happens only when an administrator opens the page that tests
  // messages.
  one(WebMessageBus, [SignalREndpoint, ApiBaseUrlProvider, logger('WebMessageBus'), given((url: string) => new WebSocket(url))]),
]
