import { renderWindow } from '../ui/shell/render-window'
import { shell } from '../ui/shell/services'

export const services = [shell]

/**
 * Shows dialogs of the main window in a window of their own. Nothing else is needed here, as `renderWindow` adds the dialogs to every
 * window.
 */
export const show = () => renderWindow()
