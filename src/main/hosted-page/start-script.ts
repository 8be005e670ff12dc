import type { SystemInfoProvider } from '../../core/system-info'

/**
 * Script that runs in the web application's pages before their own scripts. It defines `gf`, which pages find only inside this application.
 * `ask` sends a request to the main process.
 */
export const startScript = (appInfo: object) => `
  Object.defineProperty(globalThis, 'gf', {
    value: Object.freeze({ appInfo: ${JSON.stringify(appInfo)}, postMessage: (request) => ask(request), isWebView: true }),
  })
  try {
    localStorage.setItem('theme-preference', 'dark')
  } catch {}
  const darken = () => document.documentElement?.setAttribute('data-theme', 'dark')
  darken()
  if (!document.documentElement)
    new MutationObserver((_, observer) => {
      if (document.documentElement) observer.disconnect()
      darken()
    }).observe(document, { childList: true })
`

/** Describes this application to the web application's pages. */
export const appInfo = (system: SystemInfoProvider) => ({
  isDesktop: system.isDesktop,
  isMobile: system.isMobile,
  version: system.appVersion,
  agentString: system.agentString,
  deviceIdiom: system.deviceIdiom,
  os: system.os,
  platform: system.platform,
  osVersion: system.osVersion,
})
