import { renderWindow } from '../ui/shell/render-window'
import { shell } from '../ui/shell/services'
import { FloatingTextOverlay } from '../ui/shell/small-windows/floating-text-overlay'

export const services = [shell]

export const show = () => renderWindow(<FloatingTextOverlay />)
