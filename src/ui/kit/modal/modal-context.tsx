import { createContext, type ReactNode, use, useMemo } from 'react'
import type { PaletteColor } from '../tokens'

/** "fullscreen-mobile" fills the window on phones only. */
export type ModalVariant = 'basic' | 'fullscreen' | 'fullscreen-mobile'

/** What a dialog tells the pieces in it. */
export interface ModalContextValue {
  hide?: () => void
  variant: ModalVariant
  isLoading: boolean
  isStatic: boolean
  /** In pixels, 0 until measured. Of the footer that the full-window layouts pin to the window's lower edge. */
  footerHeight: number
  backgroundBlur: boolean
  backgroundColor?: PaletteColor | (string & {})
  /** The id that the dialog's title takes, once there is a title. */
  titleId?: string
}

/** By which a dialog finds the footer that it measures. */
export const footerClass = 'mosswhorl-modal-footer'

const ModalContext = createContext<ModalContextValue | null>(null)

export function ModalProvider({ children, ...given }: Partial<ModalContextValue> & { children?: ReactNode }) {
  const { hide, variant = 'basic', isLoading = false, isStatic = false, footerHeight = 0 } = given
  const { backgroundBlur = false, backgroundColor, titleId } = given
  const value = useMemo(
    () => ({ hide, variant, isLoading, isStatic, footerHeight, backgroundBlur, backgroundColor, titleId }),
    [hide, variant, isLoading, isStatic, footerHeight, backgroundBlur, backgroundColor, titleId],
  )
  return <ModalContext value={value}>{children}</ModalContext>
}

export function useModalContext(): ModalContextValue {
  const modal = use(ModalContext)
  if (!modal) throw new Error('useModalContext must be used within a ModalProvider')
  return modal
}

/** Titles may stand outside of dialogs, too. */
export const useModalTitleId = () => use(ModalContext)?.titleId
