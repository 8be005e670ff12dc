import { observer } from 'mobx-react-lite'
import { translate } from '../../../../members/locale/catalog'
import { kitElement } from '../../kit-element'
import { Paragraph } from '../../text'
import { currentTheme } from '../../theme/theme'
import { paletteColorForMode } from '../../tokens'
import { messages } from './messages'

export interface PlannedFootnoteProps {
  text: string | number
  /** Puts the word "Planned" before the text. */
  planned?: boolean
  /**
   * True if the text is a number, which is then written in the member's language, but without thousands separators: the field above would
   * read a typed "1.500" as 1.5.
   */
  numeric?: boolean
}

/** A strip at the lower edge of a form field that shows another value, such as the planned one. */
export const PlannedFootnote = observer(function PlannedFootnote({ text, planned, numeric }: PlannedFootnoteProps) {
  const { locale } = currentTheme()
  return (
    <Strip>
      {planned && (
        <Paragraph tag="span" level="small" weight="semibold">
          {translate(messages.planned)}
        </Paragraph>
      )}
      <Paragraph tag="span" level="small">
        {numeric ? Number(text).toLocaleString(locale, { useGrouping: false }) : text}
      </Paragraph>
    </Strip>
  )
})

const Strip = kitElement('div')(({ theme }) => ({
  display: 'flex',
  flexWrap: 'wrap',
  columnGap: 4,
  padding: '4px 16px',
  borderRadius: '0 0 2px 2px',
  background: paletteColorForMode('grey13', 'grey5', theme.mode),
  '& > :not(:last-child)': { flexShrink: 0 },
}))
