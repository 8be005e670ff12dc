type FocusModality = 'keyboard' | 'pointer'

let modality: FocusModality = 'keyboard'
let subscribers = 0
let teardown: (() => void) | undefined

/**
 * Keeps track of what moved the focus last, keyboard or pointer, in the attribute `data-focus-modality` of the page, for use in styles. All
 * callers share one set of listeners, which is removed when each caller has called the returned function.
 */
export function startFocusModalityTracking(): () => void {
  if (subscribers++ === 0) teardown = track()
  let released = false
  return () => {
    if (released) return
    released = true
    if (--subscribers > 0) return
    teardown?.()
    modality = 'keyboard'
  }
}

function track() {
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  const root = document.documentElement
  document.addEventListener(
    'keydown',
    (event) => {
      // A shortcut with Ctrl, Alt or the like doesn't show that the member moves through the page by keyboard.
      if (!event.metaKey && !event.altKey && !event.ctrlKey) modality = 'keyboard'
    },
    options,
  )
  document.addEventListener('pointerdown', () => (modality = 'pointer'), options)
  document.addEventListener('focusin', () => root.setAttribute('data-focus-modality', modality), options)
  return () => {
    listening.abort()
    root.removeAttribute('data-focus-modality')
  }
}
