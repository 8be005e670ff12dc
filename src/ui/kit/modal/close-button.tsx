import { UnstyledButton } from '../buttons'
import { insideRing } from '../focus'
import { CloseIcon } from '../icons/icons'
import { kitElement } from '../kit-element'
import { Paragraph } from '../text'
import { currentTheme } from '../theme/theme'
import { colorPalette, defaultSurfaceColor } from '../tokens'

interface CloseButtonProps {
  /** Shows "Close" beside the icon. */
  hasText?: boolean
  iconSize?: number
  testId?: string
  onClick?: () => void
}

/** A close button for the upper corner of a dialog. */
export function CloseButton({ hasText, iconSize = 20, testId, onClick }: CloseButtonProps) {
  const { close } = currentTheme().translatableStrings
  return (
    <Corner type="button" aria-label={close} data-testid={testId} onClick={() => onClick?.()}>
      {hasText && (
        <Paragraph tag="span" level="small">
          {close}
        </Paragraph>
      )}
      <CloseIcon size={iconSize} />
    </Corner>
  )
}

const Corner = kitElement(UnstyledButton)(({ theme: { mode } }) => ({
  position: 'absolute',
  insetBlockStart: 8,
  insetInlineEnd: 8,
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 8,
  minWidth: 32,
  height: 32,
  padding: '0 6px',
  borderRadius: 16,
  background: 'transparent',
  // The close button has a half-transparent background, as the picture behind it may have any colour.
  '*:has(> img) ~ &': { background: `${colorPalette[defaultSurfaceColor(mode)]}b3` },
  // Extends the area in which the close button reacts to touch by 8 px, as wet fingers miss easily.
  '&::after': { content: '""', position: 'absolute', inset: -8 },
  '&:focus-visible': insideRing(mode),
}))
