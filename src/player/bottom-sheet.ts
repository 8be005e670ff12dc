import { makeAutoObservable, observableRef } from 'mobx'
import type { ComponentType } from 'react'

export interface BottomSheet<Props extends object = any> {
  /** Without one the sheet shows the card that warns of missing power. */
  component?: ComponentType<Props>
  props?: Props
  config?: object
}

/** What the card that warns of missing power gets. */
export interface NoPowerCardProps {
  title: string
  text: string
  primaryActionText: string
  primaryAction: () => void
  /** Closes the card. */
  secondaryAction: () => void
}

/** The sheet at the lower edge of a player. */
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

  /** Keeps the content, which may still be fading. */
  close() {
    this.config = { ...this.config, isOpen: false }
  }
}
