import type { Notices } from '../../planning/scheduling/calendar-writer'
import { messages } from './messages'

/** Tells the member that a setting couldn't be saved and was reset. */
export function showSettingNotSaved(notices: Notices) {
  notices.show('setting not saved', { type: 'error', text: messages.settingNotSaved, onClose: () => notices.hide() })
}
