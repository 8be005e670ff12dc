import { renderWindow } from '../ui/shell/render-window'
import { shell } from '../ui/shell/services'

export const services = [shell]

/** Nothing but what the main window's dialogs put into every window. */
export const show = () => renderWindow()
