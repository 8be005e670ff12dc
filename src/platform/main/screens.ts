import { browser } from './browser'
import type { Rectangle } from './window'

export interface Screen {
  bounds: Rectangle
  /** Without the system's bars. */
  workArea: Rectangle
  scaleFactor: number
  primary: boolean
}

/** Starts the browser if it isn't running. */
export async function screens(): Promise<Screen[]> {
  const startAndLook = async () => {
    await browser.start()
    return look()
  }
  // The first time, it may be about to end with its last window.
  return startAndLook().catch(startAndLook)
}

/** They have no events, so they are asked every second. */
export function watchScreens(changed: () => void) {
  let before: string | undefined
  const compare = async () => {
    const now = JSON.stringify(await look())
    if (before !== undefined && now !== before) changed()
    before = now
  }
  // While the browser is down, nothing is known of them.
  setInterval(() => void compare().catch(() => {}), 1000).unref()
}

async function look(): Promise<Screen[]> {
  const { screenInfos } = await browser.send('Emulation.getScreenInfos')
  return screenInfos.map((screen) => ({
    bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
    workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
    scaleFactor: screen.devicePixelRatio,
    primary: screen.isPrimary,
  }))
}
