import { browser } from './browser'
import type { Rectangle } from './window'

export interface Screen {
  bounds: Rectangle
  /** Without the system's bars. */
  workArea: Rectangle
  scaleFactor: number
  primary: boolean
}

export async function screens(): Promise<Screen[]> {
  const { screenInfos } = await browser.send('Emulation.getScreenInfos')
  return screenInfos.map((screen) => ({
    bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
    workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
    scaleFactor: screen.devicePixelRatio,
    primary: screen.isPrimary,
  }))
}

/** They have no events, so they are asked every second. */
export function watchScreens(changed: () => void) {
  let before: string | undefined
  const look = async () => {
    const now = JSON.stringify(await screens())
    if (before !== undefined && now !== before) changed()
    before = now
  }
  // While the browser is down, nothing is known of them.
  setInterval(() => void look().catch(() => {}), 1000).unref()
}
