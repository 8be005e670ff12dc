import { browser } from './browser'
import type { Rectangle } from './window'

export interface Screen {
  bounds: Rectangle
  /** The screen's area without the system's bars, such as the taskbar. */
  workArea: Rectangle
  scaleFactor: number
  primary: boolean
}

/** Lists the screens of this computer. The browser knows them, so it's started if it isn't running. */
export async function screens(): Promise<Screen[]> {
  const startAndLook = async () => {
    await browser.start()
    return look()
  }
  // The browser may have been about to end, as its last window had closed. Then this fails, and the next try starts it again.
  return look().catch(startAndLook).catch(startAndLook)
}

/** Calls `changed` when a screen was added, removed or changed. The browser doesn't report that by itself, so it's asked every second. */
export function watchScreens(changed: () => void) {
  let before: string | undefined
  const compare = async () => {
    const now = JSON.stringify(await look())
    if (before !== undefined && now !== before) changed()
    before = now
  }
  // Errors are ignored, because nothing can be read while the browser isn't running.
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
