import type { CSSObject } from '@emotion/react'
import styled from '@emotion/styled'
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { Button, type ButtonProps, UnstyledButton } from '../buttons'
import { joinClassNames } from '../class-names'
import { focusVisibleRing } from '../focus'
import { kitElement } from '../kit-element'
import { Heading, type HeadingProps, Paragraph, type ParagraphProps } from '../text'
import { useBreakpoints } from '../theme/breakpoint-flags'
import { colorPalette, defaultSurfaceColor, fontFamily, paletteColorForMode, ResponsiveStyles } from '../tokens'
import { footerClass, type ModalVariant, useModalContext, useModalTitleId } from './modal-context'

/** The title of a dialog. Screen readers call the dialog by it. */
export const ModalTitle = ({ id, ...props }: HeadingProps) => (
  <Heading level={4} tag="h1" {...props} id={useModalTitleId() ?? id} data-mosswhorl-modal-title="" />
)

export const ModalText = (props: ParagraphProps) => <Paragraph level="large" {...props} />

/** A dialog's row of buttons. On phones, dialogs that fill the window keep it at the window's lower edge. */
export const ModalFooter = ({ className, ...props }: ComponentPropsWithRef<'div'>) => (
  <FooterRow {...props} variant={useModalContext().variant} className={joinClassNames(footerClass, className)} />
)

export const ModalButton = (props: ButtonProps) => (
  <Button level={useBreakpoints().isMobile ? 'medium' : 'large'} fullWidthMobile {...props} />
)

/** A dialog's button for a minor action, drawn as text. */
export const ModalTertiaryButton = kitElement(UnstyledButton)(focusVisibleRing, ({ theme }) => ({
  padding: 8,
  background: 'transparent',
  color: paletteColorForMode('grey7', 'grey10', theme.mode),
  fontFamily,
  fontSize: '1.4rem',
  lineHeight: '1.6rem',
  '&:hover, &:focus': { textDecoration: 'underline' },
}))

export interface ModalButtonConfig {
  content: ReactNode
  /** Called when the button is clicked. The dialog stays open unless this function closes it. */
  onClick: () => void
  /** Focuses this button when the dialog opens, so that Enter presses it. By default, the first button has the focus. */
  autoFocus?: boolean
}

export interface BasicModalLayoutProps {
  /** Content above the title. */
  preComponent?: ReactNode
  title?: ReactNode
  text?: ReactNode
  children?: ReactNode
  primaryButton?: ModalButtonConfig
  secondaryButton?: ModalButtonConfig
  tertiaryButton?: ModalButtonConfig
  /** Content below the buttons. */
  postComponent?: ReactNode
}

export interface BasicModalContentProps extends BasicModalLayoutProps {
  /** A picture at the top of the dialog. Dialogs that fill the window don't show it. */
  image?: Pick<ComponentPropsWithRef<'img'>, 'src' | 'srcSet' | 'alt'> & { width?: number; height?: number }
}

/** The content of most dialogs: a picture, a question and buttons to answer it. */
export function BasicModalContent({ image, ...layout }: BasicModalContentProps) {
  const { variant } = useModalContext()
  const body = <BasicModalLayout {...layout} />
  if (!image || variant === 'fullscreen') return <BasicModalWrapper variant={variant}>{body}</BasicModalWrapper>
  return (
    <BasicModalWrapper variant={variant} hasImage>
      {/* biome-ignore lint/a11y/useAltText: `image` contains the text. */}
      <img {...image} style={{ width: image.width ?? '100%', height: image.height ?? 'auto' }} />
      <InnerWrapper>{body}</InnerWrapper>
    </BasicModalWrapper>
  )
}

export function BasicModalLayout(props: BasicModalLayoutProps) {
  const { preComponent, title, text, children, primaryButton, secondaryButton, tertiaryButton, postComponent } = props
  const { variant } = useModalContext()
  const isPinned = useBreakpoints().isMobile && variant !== 'basic'
  const tertiary = tertiaryButton && (
    <ModalTertiaryButton type="button" onClick={tertiaryButton.onClick} style={isPinned ? undefined : { marginTop: 16 }}>
      {tertiaryButton.content}
    </ModalTertiaryButton>
  )
  return (
    <>
      {preComponent}
      {title && <ModalTitle>{title}</ModalTitle>}
      {text && <ModalText>{text}</ModalText>}
      {children}
      <ModalFooter>
        {secondaryButton && (
          <ModalButton variant="secondary" onClick={secondaryButton.onClick}>
            {secondaryButton.content}
          </ModalButton>
        )}
        {primaryButton && (
          <ModalButton onClick={primaryButton.onClick} autoFocus={primaryButton.autoFocus}>
            {primaryButton.content}
          </ModalButton>
        )}
        {isPinned && tertiary}
      </ModalFooter>
      {!isPinned && tertiary}
      {postComponent}
    </>
  )
}

const centredColumn: CSSObject = { boxSizing: 'border-box', display: 'flex', flexDirection: 'column', alignItems: 'center' }
const innerMargin: CSSObject = { padding: 40, ...ResponsiveStyles.tablet({ padding: '56px 40px' }) }

const BasicModalWrapper = kitElement('div')<{ variant: ModalVariant; hasImage?: boolean }>(
  centredColumn,
  { width: '95vw', maxWidth: 500, overflow: 'auto', textAlign: 'center', '& h1 + p': { marginTop: 16 } },
  ({ hasImage }) => !hasImage && innerMargin,
  ({ variant }) => variant === 'fullscreen' && { flex: 1, justifyContent: 'center', width: '100%', maxWidth: 'none' },
  ({ variant }) =>
    variant !== 'basic' && ResponsiveStyles.tabletMax({ justifyContent: 'flex-start', width: '100%', maxWidth: 'none', height: '100%' }),
)

const InnerWrapper = kitElement('div')(centredColumn, innerMargin, { width: '100%' })

const FooterRow = styled('div', { shouldForwardProp: (name) => name !== 'variant' })<{ variant: ModalVariant }>(
  { display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: 16, maxWidth: '100%', '&:not(:empty)': { marginTop: 40 } },
  ResponsiveStyles.tabletMax({ width: '100%' }),
  ({ theme, variant }) =>
    variant !== 'basic' &&
    ResponsiveStyles.tabletMax({
      position: 'fixed',
      insetInline: 0,
      bottom: 0,
      boxSizing: 'border-box',
      padding: '16px 16px calc(16px + env(safe-area-inset-bottom))',
      background: colorPalette[defaultSurfaceColor(theme.mode)],
    }),
)
