/*
 * Writes a zone's name, its old and new level and the change in one line, and leaves out what
 * isn't given. The numbers go through the shared formatters, with the locale and mode from
 * `currentTheme()`.
 */
import type { ReactNode } from 'react'
import { ArrowTailRightIcon, ProgressionsIcon } from '../icons/icons'
import { kitElement } from '../kit-element'
import { oneLine, Paragraph, type ParagraphProps } from '../text'
import { currentTheme } from '../theme/theme'
import { withOptionalThemeProvider } from '../theme/theme-provider'
import { pickForMode } from '../tokens'
import { formatLevel, formatLevelChange, levelChangeColor } from './level-texts'

interface ProgressionDetailsProps {
  zoneName: ReactNode
  /**
   * For both levels and `delta`, null and undefined alike mean that there is nothing to show.
   */
  fromLevel?: number | null
  toLevel?: number | null
  /** By how much the level has changed, shown in brackets after it. */
  delta?: number | null
}

/** The change of a level in one line of text: "Threshold 4.5 → 5.2 (+0.7)". */
export const ProgressionDetails = withOptionalThemeProvider(function ProgressionDetails(props: ProgressionDetailsProps) {
  const { zoneName, fromLevel, toLevel, delta } = props
  const { mode, locale } = currentTheme()
  const iconColor = pickForMode({ light: 'grey7', dark: 'grey10' } as const, mode)
  // The arrow needs both levels. Non-breaking spaces keep the gaps, as ordinary spaces at the end
  // of a flex item collapse.
  return (
    <Row>
      <ProgressionsIcon size={12} color={iconColor} style={{ marginInlineEnd: 6 }} />
      <Text weight="semibold">{zoneName}&nbsp;</Text>
      {isGiven(fromLevel) && <Text weight="semibold">{formatLevel(fromLevel, locale)}</Text>}
      {isGiven(fromLevel) && isGiven(toLevel) && <ArrowTailRightIcon size={14} color={iconColor} style={{ marginInline: 6 }} />}
      {isGiven(toLevel) && (
        <Text weight="bold" color={pickForMode({ light: 'grey2', dark: 'grey12' } as const, mode)}>
          {formatLevel(toLevel, locale)}&nbsp;
        </Text>
      )}
      {isGiven(delta) && (
        <Text weight="semibold">
          {' ('}
          <Text weight="bold" color={levelChangeColor(delta, mode)}>
            {formatLevelChange(delta, locale)}
          </Text>
          )
        </Text>
      )}
    </Row>
  )
})

/**
 * A plain truth test would hide a level or change of 0, which must be shown as "0.0" or "±0".
 */
const isGiven = (level?: number | null): level is number => level !== undefined && level !== null

/**
 * `:nth-of-type` counts children by tag name, so a different tag for the icon or the texts can
 * change which child may shrink.
 */
const Row = kitElement('div')({
  display: 'flex',
  alignItems: 'center',
  maxWidth: '100%',
  '& > *': { flexShrink: 0 },
  '& > :nth-of-type(2)': { ...oneLine, flexShrink: 1 },
})
const Text = (props: ParagraphProps) => <Paragraph tag="span" level="small" {...props} />
