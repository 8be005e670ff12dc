import type { SystemInfoProvider } from '../../core/system-info'

/** Runs in the web application's pages before their own scripts, with the view's `ask`. They find `gf` only inside the application. */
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

/** What the web application's pages know of the program around them. */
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
