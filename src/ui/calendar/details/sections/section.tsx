import type { ReactNode } from 'react'
import { FormattedText } from '../../../kit/formatted-text'
import { kitElement } from '../../../kit/kit-element'
import { Heading, Paragraph } from '../../../kit/text'
import { paletteColorForMode } from '../../../kit/tokens'

interface DetailSectionProps {
  headline: string
  /** Text of the section: HTML from the web service, or what a member typed, with its line breaks. */
  html?: string | null
  children?: ReactNode
}

/** Section of a details panel, with a heading. */
export const DetailSection = ({ headline, html, children }: DetailSectionProps) => (
  <Section aria-label={headline}>
    <Heading level={7} tag="h3">
      {headline}
    </Heading>
    {html && <FormattedText level="small" html={html} style={{ whiteSpace: 'pre-line' }} />}
    {children}
  </Section>
)

const Section = kitElement('section')({ display: 'grid', gap: 8, minWidth: 0, overflowWrap: 'anywhere' })

interface LabeledDetailProps {
  headline: string
  text?: ReactNode
  children?: ReactNode
}

/** Row in a details panel with a label and its value. */
export const LabeledDetail = ({ headline, text, children }: LabeledDetailProps) => (
  <Row>
    <Paragraph tag="span" level="small" weight="bold" style={{ minWidth: 100 }}>
      {headline}
    </Paragraph>
    {children ?? (
      <Paragraph tag="span" level="small">
        {text}
      </Paragraph>
    )}
  </Row>
)

const Row = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 8,
  minHeight: 46,
  borderBottom: `1px solid ${paletteColorForMode('grey13', 'grey5', mode)}`,
}))
