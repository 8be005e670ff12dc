import { afterEach, beforeEach } from 'vitest'
import { commands } from 'vitest/browser'
import { cleanup } from 'vitest-browser-react'

declare module 'vitest/browser' {
  interface BrowserCommands {
    moveMouseAway: () => Promise<void>
  }
}

// All component tests share a page, so each test's components are removed after it.
afterEach(cleanup)
beforeEach(() => commands.moveMouseAway())

// The font size that `PageStyles` gives to a page. It's set once for all tests, as texts would otherwise change their size at the start of
// each.
document.documentElement.style.fontSize = '62.5%'
