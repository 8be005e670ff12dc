import { createContext, type ReactNode, use, useMemo } from 'react'
import type { PaletteColor } from '../tokens'

/** Size of a dialog. "fullscreen-mobile" fills the window on phones only. */
export type ModalVariant = 'basic' | 'fullscreen' | 'fullscreen-mobile'

/** Settings of a dialog, for the components inside it. */
export interface ModalContextValue {
  hide?: () => void
  variant: ModalVariant
  isLoading: boolean
  isStatic: boolean
  /**
   * Height in pixels of the dialog's footer, which stays at the window's lower edge if the dialog fills the window. 0 until it has been
   * measured.
   */
  footerHeight: number
  backgroundBlur: boolean
  backgroundColor?: PaletteColor | (string & {})
  /** The id that the dialog's title gets, so that screen readers call the dialog by it. */
  titleId?: string
}

/** CSS class of a dialog's footer. By it, the dialog finds the footer to measure its height. */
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

/** The id that the title of the surrounding dialog must have. Undefined outside of dialogs. */
export const useModalTitleId = () => use(ModalContext)?.titleId
