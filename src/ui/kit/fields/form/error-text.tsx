import { Paragraph, type ParagraphProps } from '../../text'
import { currentTheme } from '../../theme/theme'
import { pickForMode } from '../../tokens'

/** The error message below a form field. Screen readers announce it as soon as it appears. */
export const ErrorText = ({ children, ...props }: ParagraphProps) => {
  const color = pickForMode({ light: 'error', dark: 'errorDark' } as const, currentTheme().mode)
  return (
    <Paragraph level="small" color={color} role="alert" {...props}>
      {children}
    </Paragraph>
  )
}
