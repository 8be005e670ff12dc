import { makeObservable, observable, runInAction } from 'mobx'
import { tabbable } from 'tabbable'
import { openPopupTrigger } from './open-popup'

export interface OpenLayer {
  element: HTMLElement
  /** Identifies this layer, and tells which dialog, menu or other layer it was opened from. */
  place: LayerPlace
  /** Keeps the keyboard focus in the layer, as dialogs do. Components inside such a layer handle the Escape key before the layer does. */
  holdsFocus: boolean
  /** When the layer opens, the layer itself gets the focus, not one of its controls. */
  focusesItself: boolean
  /**
   * Returns the function that Escape calls now, usually to close the layer. Without one, a layer with `holdsFocus` stays open, and any
   * other passes the key on to the layer below.
   */
  onEscape: () => (() => void) | undefined
}

/** Place of a layer (a dialog, menu or the like) among the others: `parent` is the layer that it was opened from. */
export interface LayerPlace {
  parent?: LayerPlace
}

/**
 * All layers above the page, lowest first: dialogs, panels, menus, lists, tooltips. The order sets their `z-index`. Escape goes to the
 * uppermost layer, and the focus stays in the uppermost one with `holdsFocus`.
 */
const layers: OpenLayer[] = []

/**
 * Tells whether a dialog or another layer keeps the keyboard focus. Frames with pages of other sites need to know, as they don't receive
 * this page's key events.
 */
class Coverage {
  isCovered = false

  constructor() {
    makeObservable(this, { isCovered: observable })
  }

  update() {
    runInAction(() => (this.isCovered = holder() !== undefined))
  }
}

export const coverage = new Coverage()

/** The `z-index` of the lowest dialog, menu or other layer, which is above everything in the page. */
const lowestHeight = 9999

let stopListening = () => {}

/**
 * Registers a dialog, menu or other layer that has just appeared. The returned function removes it and gives the focus back to `opener`.
 */
export function openLayer(layer: OpenLayer, opener: Element | null): () => void {
  if (layers.length === 0) stopListening = listen()
  enter(layer)
  for (const [index, { element }] of layers.entries()) element.style.zIndex = String(lowestHeight + index)
  coverage.update()
  if (layer.holdsFocus && !isHeld(document.activeElement)) focusIn(layer)
  return () => {
    layers.splice(layers.indexOf(layer), 1)
    coverage.update()
    if (layers.length === 0) stopListening()
    // If the focus has already left the closed layer, it isn't moved, for example when leaving a field closes its list.
    if (!layer.holdsFocus && !layer.element.contains(document.activeElement)) return
    // React may be about to return the focus to the element that had it before the layer was removed. This waits for React, and moves the
    // focus only if it's still lost.
    queueMicrotask(() => {
      const focused = document.activeElement
      if (focused && focused !== document.body && !layer.element.contains(focused)) return
      if (opener?.isConnected && isHeld(opener)) focus(opener)
      recoverFocus()
    })
  }
}

function enter(layer: OpenLayer) {
  // Menus and other layers inside the new layer may have been added just before it. They are moved above it.
  const inner = layers.filter(({ place }) => isWithin(place, layer.place))
  for (const one of inner) layers.splice(layers.indexOf(one), 1)
  // A tooltip or menu belongs to the layer that it was opened from. A dialog above that layer covers both.
  const parent = layers.findIndex(({ place }) => place === layer.place.parent)
  const cover = layer.holdsFocus ? -1 : layers.findIndex(({ holdsFocus }, index) => holdsFocus && index > parent)
  layers.splice(cover < 0 ? layers.length : cover, 0, layer)
  for (const one of inner) enter(one)
}

const isWithin = ({ parent }: LayerPlace, place: LayerPlace): boolean =>
  parent !== undefined && (parent === place || isWithin(parent, place))

// ---- Escape

/** Key presses that have already closed something, and so must not close anything else. Each is forgotten when its event is over. */
const claimed = new WeakSet<Event>()
export const claimPress = (press: Event) => void claimed.add(press)

const isUsed = (press: Event) => press.defaultPrevented || claimed.has(press)

/**
 * True if the key is Escape, unless it cancels a word in an input method for Chinese, Japanese or Korean. Repeats of a held key don't
 * count, as they would close several dialogs or menus.
 */
const isEscapePress = ({ key, isComposing, keyCode, repeat }: KeyboardEvent) =>
  key === 'Escape' && !isComposing && keyCode !== 229 && !repeat

/** The dialog or other layer that the current press of Escape closes, unless something inside the layer uses the key. */
let asked: { press: Event; layer: OpenLayer; popupTrigger?: Element } | undefined

/**
 * Finds the dialog or other layer that a press of Escape is meant for. Runs before all other handlers, as they may open or close layers
 * because of the same key press.
 */
function askUppermost(press: KeyboardEvent) {
  asked = undefined
  if (!isEscapePress(press) || isUsed(press)) return
  const layer = layers.findLast(({ holdsFocus, onEscape }) => holdsFocus || onEscape())
  if (!layer) return
  if (layer.holdsFocus) asked = { press, layer, popupTrigger: openPopupTrigger(document.activeElement) }
  else answer(press, layer)
}

function closeAsked(press: KeyboardEvent) {
  if (asked?.press !== press || isUsed(press)) return
  const { layer, popupTrigger } = asked
  const isUppermost = () => layer === holder()
  if (!isUppermost()) return
  if (!popupTrigger || !layer.element.contains(popupTrigger)) return answer(press, layer)
  // An open list from another library handles Escape first, without reporting it. If the list is still open afterwards, the key was meant
  // for the dialog around it.
  setTimeout(() => {
    const isStillOpen = popupTrigger.isConnected && popupTrigger.getAttribute('aria-expanded') === 'true'
    if (isStillOpen && isUppermost()) layer.onEscape()?.()
  })
}

function answer(press: KeyboardEvent, { onEscape }: OpenLayer) {
  const close = onEscape()
  if (!close) return
  press.preventDefault()
  close()
}

// ---- Focus

const withoutScrolling = { preventScroll: true }
const focus = (element: Element) => element instanceof HTMLElement && element.focus(withoutScrolling)

const holder = () => layers.findLast(({ holdsFocus }) => holdsFocus)

/**
 * True if the element may have the keyboard focus: it's in the uppermost layer with `holdsFocus`, such as a dialog, or in a layer above
 * that.
 */
function isHeld(element: Element | null) {
  const lowest = holder()
  return !lowest || layers.slice(layers.indexOf(lowest)).some((layer) => layer.element.contains(element))
}

/**
 * Focuses the first control of a dialog or other layer, but only if it's in view. Long dialogs open at their top, and the member must see
 * what Enter does.
 */
function focusIn({ element, focusesItself }: OpenLayer) {
  const first = focusesItself ? undefined : tabbable(element)[0]
  focus(first && isInView(first) ? first : (element.querySelector('[tabindex="-1"]') ?? element))
}

function isInView(element: Element) {
  const { bottom } = element.getBoundingClientRect()
  for (let box = element.parentElement; box; box = box.parentElement)
    if (getComputedStyle(box).overflowY !== 'visible' && box.getBoundingClientRect().bottom < bottom) return false
  return true
}

/**
 * Keeps the Tab key within a dialog or other layer: it goes from the last control to the first, and Shift+Tab back. Notices inside a dialog
 * belong to the dialog's controls.
 */
function goRound(press: KeyboardEvent) {
  if (press.key !== 'Tab' || press.defaultPrevented) return
  const focused = document.activeElement
  const around = layers.filter(({ element }) => element.contains(focused))
  const layer = around.findLast(({ holdsFocus }) => holdsFocus) ?? around.at(-1) ?? holder()
  if (!layer) return
  const stops = tabbable(layer.element)
  const ahead = press.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING
  const isInside = focused && layer.element.contains(focused)
  if (isInside && stops.some((stop) => focused.compareDocumentPosition(stop) & ahead)) return
  press.preventDefault()
  stops.at(press.shiftKey ? -1 : 0)?.focus()
}

/** Brings the focus back into the open dialog if a browser's shortcut or a script has moved it out. */
function holdFocus({ target }: FocusEvent) {
  const layer = holder()
  if (layer && !isHeld(target as Element)) focusIn(layer)
}

/**
 * Brings the focus back into the open dialog if the focused element is gone or the member has clicked beside all controls. `last` is the
 * element that had the focus before.
 */
function recoverFocus(last?: EventTarget | null) {
  const focused = document.activeElement
  const layer = holder()
  if (!layer || isHeld(focused)) return
  // A page in a frame may take the focus at any time, without an event. The element that had the focus gets it back.
  if (focused instanceof HTMLIFrameElement && last instanceof Element && isHeld(last)) focus(last)
  else focusIn({ ...layer, focusesItself: true })
}

function listen() {
  const listening = new AbortController()
  const { signal } = listening
  window.addEventListener('keydown', askUppermost, { capture: true, signal })
  document.addEventListener('keydown', closeAsked, { signal })
  document.addEventListener('keydown', goRound, { signal })
  document.addEventListener('focusin', holdFocus, { signal })
  document.addEventListener('focusout', ({ target }) => setTimeout(recoverFocus, 0, target), { signal })
  return () => listening.abort()
}
