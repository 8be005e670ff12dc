import { afterEach, beforeEach } from 'vitest'
import { commands } from 'vitest/browser'
import { cleanup } from 'vitest-browser-react'

declare module 'vitest/browser' {
  interface BrowserCommands {
    moveMouseAway: () => Promise<void>
  }
}

// All component tests share a page: what a test leaves behind would stand in the next one's way.
afterEach(cleanup)
beforeEach(() => commands.moveMouseAway())

// As `PageStyles` has it. Coming and going with each test, it would leave texts on their way from one size to the other.
document.documentElement.style.fontSize = '62.5%'
