import { useMemo, useSyncExternalStore } from 'react'
import { breakpoints } from '../tokens'

/**
 * Tells which of the widths in `breakpoints` the window has reached, for components that behave differently in small windows. Use
 * `ResponsiveStyles` if only the look differs.
 */
export function useBreakpoints() {
  const width = useSyncExternalStore(subscribe, () => window.innerWidth)
  return useMemo(() => flagsOf(width), [width])
}

const flagsOf = (width: number) => ({
  isMobileTiny: width < breakpoints.mobileTiny,
  isMobileLandscape: width < breakpoints.mobileLandscape,
  isMobile: width < breakpoints.mobile,
  isMobileLandscapeOrAbove: width >= breakpoints.mobileLandscape,
  isTablet: width >= breakpoints.tablet,
  isTabletLarge: width >= breakpoints.tabletLarge,
  isDesktop: width >= breakpoints.desktop,
  isDesktopLargeLegacy: width >= breakpoints.desktopLargeLegacy,
  isDesktopLarge: width >= breakpoints.desktopLarge,
  isDesktopExtraLarge: width >= breakpoints.desktopExtraLarge,
  isAboveMobileLandscape: width > breakpoints.mobileLandscape,
  isAboveTablet: width > breakpoints.tablet,
  isAboveTabletLarge: width > breakpoints.tabletLarge,
  isAboveDesktop: width > breakpoints.desktop,
  isAboveDesktopLargeLegacy: width > breakpoints.desktopLargeLegacy,
  isAboveDesktopLarge: width > breakpoints.desktopLarge,
  isAboveDesktopExtraLarge: width > breakpoints.desktopExtraLarge,
})

/** Events that can change the window's width. Turning a tablet changes it before `resize` fires. */
const events = ['resize', 'orientationchange']

function subscribe(changed: () => void) {
  for (const event of events) window.addEventListener(event, changed)
  return () => {
    for (const event of events) window.removeEventListener(event, changed)
  }
}
