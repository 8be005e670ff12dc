import type { Notices } from '../../planning/scheduling/calendar-writer'
import { messages } from './messages'

/** Says why a switch has gone back to where it was. */
export function showSettingNotSaved(notices: Notices) {
  notices.show('setting not saved', { type: 'error', text: messages.settingNotSaved, onClose: () => notices.hide() })
}
