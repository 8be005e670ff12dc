import { renderWindow } from '../ui/shell/render-window'
import { shell } from '../ui/shell/services'

export const services = [shell]

/** Shows only the main window's dialogs, which `renderWindow` adds to every window. */
export const show = () => renderWindow()
