import { makeObservable, observable, runInAction } from 'mobx'
import { tabbable } from 'tabbable'
import { openPopupTrigger } from './open-popup'

export interface OpenLayer {
  element: HTMLElement
  /** Where it stands in React's tree. */
  place: LayerPlace
  /** As dialogs do. The keyboard stays in it, and its content hears Escape first. */
  holdsFocus: boolean
  /** None of its controls has the focus at first, but the layer itself. */
  focusesItself: boolean
  /** What Escape does now. Without that, a layer that holds the focus stays, and any other leaves the key to what lies below. */
  onEscape: () => (() => void) | undefined
}

/** The layer that holds what opened this one. */
export interface LayerPlace {
  parent?: LayerPlace
}

/**
 * All that lies over the page, lowest first: dialogs, panels, menus, lists, tooltips. Whoever is in this list needs to know of no
 * other: the order gives each its height, Escape goes to the uppermost, and the keyboard stays in the uppermost that holds it.
 */
const layers: OpenLayer[] = []

/** Whether a layer holds the focus now. Frames of other sites hear no key of ours, so they have to know it. */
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

/** Above all that a page stacks by itself. */
const lowestHeight = 9999

let stopListening = () => {}

/** Adds a layer that has just appeared. The function that comes back takes it out again. `opener` then gets the focus back. */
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
    // Leaving a field closes its list, and the focus is on its way elsewhere.
    if (!layer.holdsFocus && !layer.element.contains(document.activeElement)) return
    // React is about to give the focus back to what had it before this change, if that is still there.
    queueMicrotask(() => {
      const focused = document.activeElement
      if (focused && focused !== document.body && !layer.element.contains(focused)) return
      if (opener?.isConnected && isHeld(opener)) focus(opener)
      recoverFocus()
    })
  }
}

function enter(layer: OpenLayer) {
  // Those may have appeared at the same moment, and then come first.
  const inner = layers.filter(({ place }) => isWithin(place, layer.place))
  for (const one of inner) layers.splice(layers.indexOf(one), 1)
  // A bubble belongs to its surroundings, which a dialog may cover.
  const parent = layers.findIndex(({ place }) => place === layer.place.parent)
  const cover = layer.holdsFocus ? -1 : layers.findIndex(({ holdsFocus }, index) => holdsFocus && index > parent)
  layers.splice(cover < 0 ? layers.length : cover, 0, layer)
  for (const one of inner) enter(one)
}

const isWithin = ({ parent }: LayerPlace, place: LayerPlace): boolean =>
  parent !== undefined && (parent === place || isWithin(parent, place))

// ---- Escape

/** What used the press for itself. The record goes away with the event. */
const claimed = new WeakSet<Event>()
export const claimPress = (press: Event) => void claimed.add(press)

const isUsed = (press: Event) => press.defaultPrevented || claimed.has(press)

/** Not a part of writing Chinese, Japanese or Korean, where it cancels the word; and a key that is held down closes one layer only. */
const isEscapePress = ({ key, isComposing, keyCode, repeat }: KeyboardEvent) =>
  key === 'Escape' && !isComposing && keyCode !== 229 && !repeat

/** Whom the last press is for, as long as its content leaves it alone. */
let asked: { press: Event; layer: OpenLayer; popupTrigger?: Element } | undefined

/** Before anybody else hears of the press: what opens by it isn't meant, and what closes by it needs no second closing. */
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
  // A list that isn't ours has its turn first, and may tell nobody that it closed.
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

/** Whether the focus may be there: in what holds it or lies above that. */
function isHeld(element: Element | null) {
  const lowest = holder()
  return !lowest || layers.slice(layers.indexOf(lowest)).some((layer) => layer.element.contains(element))
}

/** Long dialogs open at their beginning, so a control further down gets no focus: nobody would see what Enter does. */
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

/** Tab goes from the last control to the first, and back. A notice that stands within a dialog has no round of its own. */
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

/** Browsers know ways out that `goRound` doesn't foresee, and scripts may take the focus anywhere. */
function holdFocus({ target }: FocusEvent) {
  const layer = holder()
  if (layer && !isHeld(target as Element)) focusIn(layer)
}

/** What had the focus may be gone, or somebody clicked beside all controls. `last` had it before. */
function recoverFocus(last?: EventTarget | null) {
  const focused = document.activeElement
  const layer = holder()
  if (!layer || isHeld(focused)) return
  // A page in a frame may take the focus at any time, and no event tells so.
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
