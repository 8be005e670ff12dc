import { makeAutoObservable, observableRef } from 'mobx'
import type { ComponentType } from 'react'

export interface BottomSheet<Props extends object = any> {
  /** What the panel at the lower edge of the window shows. Default: the warning that no device measures power. */
  component?: ComponentType<Props>
  props?: Props
  config?: object
}

/** Texts and buttons of the warning that no device measures power. */
export interface NoPowerCardProps {
  title: string
  text: string
  primaryActionText: string
  primaryAction: () => void
  /** Called by the button that closes the warning about missing power. */
  secondaryAction: () => void
}

/** The panel that slides in at the lower edge of the window during a ride. */
export class PlayerBottomSheetService {
  component: ComponentType<any> | null = null
  config: { readonly isOpen?: boolean } = {}
  props: object = {}

  constructor() {
    makeAutoObservable(this, { component: observableRef, config: observableRef, props: observableRef })
  }

  get isOpen(): boolean {
    return Boolean(this.config.isOpen)
  }

  open({ component, props = {}, config = {} }: BottomSheet) {
    this.component = component ?? null
    this.props = props
    this.config = { ...config, isOpen: true }
  }

  /** Closes the panel at the lower edge but keeps its content, which may still be fading out. */
  close() {
    this.config = { ...this.config, isOpen: false }
  }
}
