import { actionBound, makeObservable, observable, observableRef, when } from 'mobx'
import type { ComponentType } from 'react'
import { type Clock, systemClock } from '../../../core/clock'

/** Kinds of content that a side panel can have. By them, the application finds a panel among the open ones. */
export enum SidePanelRegistryName {
  ActivityDetails = 'ActivityDetails',
  WorkoutDetails = 'WorkoutDetails',
  WorkoutForm = 'WorkoutForm',
  WorkoutFormEdit = 'WorkoutFormEdit',
  WorkoutAlternates = 'WorkoutAlternates',
  WorkoutAlternateDetails = 'WorkoutAlternateDetails',
}

export interface PanelConfig {
  size?: 'small' | 'medium' | 'large'
  registryName?: SidePanelRegistryName
  /** For a slide-out, a second panel beside the side panel: on which side of it the slide-out opens. */
  slideOutSide?: 'left' | 'right'
  /** The column that a slide-over covers. */
  slideOverPanel?: 'sidePanel' | 'slideOut'
  /** What the side panel shows again when the member closes its present content. */
  back?: PanelContent
}

export interface PanelContent<Props extends object = any> {
  component?: ComponentType<Props>
  props?: Props
  config?: PanelConfig
}

export type PanelSnapshot = Record<'sidePanel' | 'slideOut' | 'slideOver' | 'auxSlideOut', PanelContent>

/** Stands for what the side panels show at one moment, to check later whether they still show the same. */
export interface PanelCapture {
  sidePanel: number
  slideOut: number
  slideOver: number
}

type SlideColumn = 'slideOut' | 'slideOver' | 'auxSlideOut'

const showFlags = { slideOut: 'showSlideOut', slideOver: 'showSlideOver', auxSlideOut: 'showAuxSlideOut' } as const

/**
 * Knows which panels are open at the window's right edge: the side panel, a slide-out beside it, a slide-over that covers one of them, and
 * an auxiliary slide-out beside all. Closed panels keep the props of their last content.
 */
export class NavigationStore {
  showSidePanel = false
  component?: ComponentType<any>
  props?: any
  config: PanelConfig = {}

  showSlideOut = false
  slideOutComponent?: ComponentType<any>
  slideOutProps?: any
  slideOutConfig: PanelConfig = {}

  showSlideOver = false
  slideOverComponent?: ComponentType<any>
  slideOverProps?: any
  slideOverConfig: PanelConfig = {}

  showAuxSlideOut = false
  auxSlideOutComponent?: ComponentType<any>
  auxSlideOutProps?: any
  auxSlideOutConfig: PanelConfig = {}

  sidePanelGeneration = 0
  slideOutGeneration = 0
  slideOverGeneration = 0
  /** True from when the side panel begins to slide in until it has slid out. */
  isOpen = false
  /** While true, no side panel opens, and Escape closes none. */
  isDisabled = false

  /** What the side panels showed earlier, oldest first. */
  history: PanelSnapshot[] = []
  #waiting?: { snapshot: PanelSnapshot; cancel: () => void }

  constructor(private readonly clock: Clock = systemClock) {
    makeObservable(this, {
      showSidePanel: observable,
      component: observableRef,
      props: observableRef,
      config: observableRef,
      showSlideOut: observable,
      slideOutComponent: observableRef,
      slideOutProps: observableRef,
      slideOutConfig: observableRef,
      showSlideOver: observable,
      slideOverComponent: observableRef,
      slideOverProps: observableRef,
      slideOverConfig: observableRef,
      showAuxSlideOut: observable,
      auxSlideOutComponent: observableRef,
      auxSlideOutProps: observableRef,
      auxSlideOutConfig: observableRef,
      sidePanelGeneration: observable,
      slideOutGeneration: observable,
      slideOverGeneration: observable,
      isOpen: observable,
      isDisabled: observable,
      openSidePanel: actionBound,
      openSlideOut: actionBound,
      openSlideOver: actionBound,
      openAuxSlideOut: actionBound,
      leaveSidePanel: actionBound,
      closeSidePanel: actionBound,
      closeSlideOut: actionBound,
      closeSlideOver: actionBound,
      closeAuxSlideOut: actionBound,
      handleLinkClick: actionBound,
      applySnapshot: actionBound,
      setIsOpen: actionBound,
      setIsDisabled: actionBound,
      updateSidePanelProps: actionBound,
      updateSlideOutProps: actionBound,
    })
  }

  openSidePanel<Props extends object>(component?: ComponentType<Props>, props?: Props, config?: PanelConfig) {
    if (this.isDisabled) return
    this.sidePanelGeneration++
    this.#recordChange(this.config, config)
    Object.assign(this, { component, props, config: config ?? {}, showSidePanel: true })
  }

  openSlideOut<Props extends object>(component?: ComponentType<Props>, props?: Props, config?: PanelConfig) {
    if (component && !this.isDisabled) this.slideOutGeneration++
    this.#open('slideOut', component, props, config)
  }

  openSlideOver<Props extends object>(component?: ComponentType<Props>, props?: Props, config?: PanelConfig) {
    if (!this.isDisabled) this.slideOverGeneration++
    this.#open('slideOver', component, props, config)
  }

  openAuxSlideOut<Props extends object>(component?: ComponentType<Props>, props?: Props, config?: PanelConfig) {
    this.#open('auxSlideOut', component, props, config)
  }

  /** Closes the side panel when the member leaves it or has finished there. If it was opened from another panel, that one opens again. */
  leaveSidePanel() {
    const { back } = this.config
    this.closeSidePanel()
    if (back) this.openSidePanel(back.component, back.props, back.config)
  }

  /** Closes the side panel, the slide-out beside it and the slide-over that covers it. */
  closeSidePanel() {
    this.sidePanelGeneration++
    Object.assign(this, { component: undefined, config: {}, showSidePanel: false })
    this.closeSlideOut()
    this.closeSlideOver()
    this.clearHistory()
  }

  closeSlideOut() {
    this.#close('slideOut')
  }

  closeSlideOver() {
    this.#close('slideOver')
  }

  closeAuxSlideOut() {
    this.#close('auxSlideOut')
  }

  /**
   * Opens a link's panel in the place that `config` selects, such as beside the side panel. If the link is `toggleable`, another click
   * closes the panel again.
   */
  handleLinkClick<Props extends object>(toggleable: boolean, component: ComponentType<Props>, props?: Props, config?: PanelConfig) {
    if (config?.slideOverPanel) {
      if (toggleable && this.showSlideOver) this.closeSlideOver()
      else this.openSlideOver(component, props, config)
    } else if (config?.slideOutSide) {
      if (toggleable && this.showSlideOut && this.slideOutComponent === component) this.closeSlideOut()
      else this.openSlideOut(component, props, config)
    } else if (toggleable && this.showSidePanel && this.component === component) this.closeSidePanel()
    else this.openSidePanel(component, props, config)
  }

  /** Remembers which side panels are open now. A task that takes a while uses this to close only the panel that it was started from. */
  captureSidePanel = (): PanelCapture => ({
    sidePanel: this.sidePanelGeneration,
    slideOut: this.slideOutGeneration,
    slideOver: this.slideOverGeneration,
  })

  sidePanelIsStill = ({ sidePanel }: PanelCapture) => sidePanel === this.sidePanelGeneration
  slideOutIsStill = ({ slideOut }: PanelCapture) => slideOut === this.slideOutGeneration
  /** True if no other panel was opened over or beside the side panel since `capture` was made. */
  coverIsStill = (capture: PanelCapture) => this.slideOutIsStill(capture) && capture.slideOver === this.slideOverGeneration

  closeSlideOutIfStill = (capture: PanelCapture) => {
    if (this.coverIsStill(capture)) this.closeSlideOut()
  }

  closeSidePanelIfStill = (capture: PanelCapture) => {
    if (this.sidePanelIsStill(capture)) this.closeSidePanelUnlessCoveredSince(capture)
  }

  /**
   * Closes the side panel, even if it shows something else by now, unless another panel was opened over or beside it since `capture` was
   * made.
   */
  closeSidePanelUnlessCoveredSince = (capture: PanelCapture) => {
    if (this.coverIsStill(capture)) this.leaveSidePanel()
  }

  /** Closes the side panel, or only the slide-out beside it if the side panel shows something else than when `capture` was made. */
  closeIfStill = (capture: PanelCapture) => {
    if (this.sidePanelIsStill(capture)) this.closeSidePanelIfStill(capture)
    else this.closeSlideOutIfStill(capture)
  }

  setIsOpen(isOpen: boolean) {
    this.isOpen = isOpen
  }

  setIsDisabled(isDisabled: boolean) {
    this.isDisabled = isDisabled
  }

  updateSidePanelProps(props: object) {
    this.props = { ...props }
  }

  updateSlideOutProps(props: object) {
    this.slideOutProps = { ...props }
  }

  getSnapshot = (): PanelSnapshot => ({
    sidePanel: { component: this.component, props: this.props, config: this.config },
    slideOut: { component: this.slideOutComponent, props: this.slideOutProps, config: this.slideOutConfig },
    slideOver: { component: this.slideOverComponent, props: this.slideOverProps, config: this.slideOverConfig },
    auxSlideOut: { component: this.auxSlideOutComponent, props: this.auxSlideOutProps, config: this.auxSlideOutConfig },
  })

  /**
   * Remembers what the side panels show, as a step to go back to. Of several calls within 50 ms only the last one counts, as one click
   * often changes several panels.
   */
  pushHistory = (snapshot: PanelSnapshot) => {
    if (this.#waiting) this.#waiting.snapshot = snapshot
    else this.#waiting = { snapshot, cancel: this.clock.after(50, this.#record) }
  }

  clearHistory = () => {
    this.#waiting?.cancel()
    this.#waiting = undefined
    this.history = []
  }

  /** Shows again what the side panels showed one step earlier. Panels whose content is of a kind in `keep` stay as they are. */
  popHistory = (keep?: readonly SidePanelRegistryName[]) => {
    if (this.history.length >= 2) this.rewindToIndex(this.history.length - 2, keep)
  }

  rewindToIndex = (index: number, keep?: readonly SidePanelRegistryName[]) => {
    const snapshot = this.history[index]
    if (!snapshot) return
    this.history = this.history.slice(0, index)
    this.applySnapshot(snapshot, keep)
  }

  /** Index of the latest step in the history in which no side panel had this kind of content, or -1. */
  findLatestSnapshotWithoutPanel = (name: SidePanelRegistryName) =>
    this.history.findLastIndex((snapshot) => Object.values(snapshot).every(({ config }) => config?.registryName !== name))

  applySnapshot({ sidePanel, slideOut }: PanelSnapshot, keep: readonly SidePanelRegistryName[] = []) {
    const stays = ({ config }: PanelContent) => config?.registryName !== undefined && keep.includes(config.registryName)
    if (!stays(sidePanel)) this.openSidePanel(sidePanel.component, sidePanel.props, sidePanel.config)
    if (!stays(slideOut)) this.openSlideOut(slideOut.component, slideOut.props, slideOut.config)
    this.closeSlideOver()
  }

  #open(column: SlideColumn, component?: ComponentType<any>, props?: object, config?: PanelConfig) {
    if (this.isDisabled) return
    this.#recordChange(this[`${column}Config`], config)
    this[`${column}Component`] = component
    this[`${column}Props`] = props
    this[`${column}Config`] = config ?? {}
    this[showFlags[column]] = true
  }

  #close(column: SlideColumn) {
    this[`${column}Component`] = undefined
    this[`${column}Config`] = {}
    this[showFlags[column]] = false
    this.pushHistory(this.getSnapshot())
  }

  /** If a side panel gets another kind of content, this is remembered as a step to go back to, once the panel is visible. */
  #recordChange(before: PanelConfig, now?: PanelConfig) {
    if (before.registryName === now?.registryName) return
    void when(
      () => this.isOpen,
      () => this.pushHistory(this.getSnapshot()),
    )
  }

  readonly #record = () => {
    const { snapshot } = this.#waiting!
    this.#waiting = undefined
    this.history = [...this.history.slice(-6), snapshot]
  }
}
