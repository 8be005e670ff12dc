import { makeAutoObservable, observableRef } from 'mobx'
import type { ComponentType } from 'react'

export interface BottomSheet<Props extends object = any> {
  /** Content of the sheet. Default: the card that warns of missing power. */
  component?: ComponentType<Props>
  props?: Props
  config?: object
}

/** Props of the card that warns of missing power. */
export interface NoPowerCardProps {
  title: string
  text: string
  primaryActionText: string
  primaryAction: () => void
  /** Called by the button that closes the card. */
  secondaryAction: () => void
}

/** The sheet at the lower edge of the player. */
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

  /** Closes the sheet but keeps its content, which may still be fading out. */
  close() {
    this.config = { ...this.config, isOpen: false }
  }
}
