import type { Locale } from '../../../enums/member'
import { SrOnly } from '../../kit/focus'
import { kitElement } from '../../kit/kit-element'
import { currentTheme } from '../../kit/theme/theme'
import { fontFamily, paletteColorForMode } from '../../kit/tokens'
import { CardOrientation, useWorkoutCardContext } from './card-shape'
import type { CardFigures, FigureLine } from './figures'

/** Row on a card with figures such as duration and distance. Figures without a value or without room are left out. */
function FigureRow({ data }: { data: readonly (FigureLine & { dataUnit?: string })[] }) {
  const { shape, orientation } = useWorkoutCardContext()
  const { srIntensityFactor } = currentTheme().translatableStrings
  return (
    <Row gap={shape.gap} isLarge={orientation === CardOrientation.Landscape}>
      {data.map(
        ({ type, label, value, originalValue, dataUnit }) =>
          value && (
            <Figure key={type}>
              <Value>
                {typeof value === 'string' ? value : <DurationValue {...value} />}
                {originalValue && <Small>{` / ${originalValue}`}</Small>}
                {dataUnit && <Small>{` ${dataUnit}`}</Small>}
              </Value>
              <Caption aria-hidden={isIntensityFactor(label)}>{label}</Caption>
              {isIntensityFactor(label) && <SrOnly>{srIntensityFactor}</SrOnly>}
            </Figure>
          ),
      )}
    </Row>
  )
}

const isIntensityFactor = (label: string) => label === 'IF' || label === 'IF®'

/** Shows a duration on a card: hours and minutes large, and seconds small behind them. */
function DurationValue(duration: CardFigures['duration']) {
  const { hh, mm, ss } = duration
  return (
    <>
      <span aria-hidden>
        {hh}:{mm}
        <Small>:{ss}</Small>
      </span>
      <SrOnly>{spokenDuration(duration, currentTheme().locale)}</SrOnly>
    </>
  )
}

/** Duration in words for screen readers, for example "1 hour 5 seconds". */
function spokenDuration({ hh, mm, ss }: CardFigures['duration'], locale: Locale): string {
  const spoken = (unit: string, count: string) => Number(count).toLocaleString(locale, { style: 'unit', unit, unitDisplay: 'long' })
  const parts = Object.entries({ hour: hh, minute: mm, second: ss }).filter(([, count]) => Number(count) > 0)
  const named = parts.map(([unit, count]) => spoken(unit, count))
  return new Intl.ListFormat(locale, { type: 'unit', style: 'narrow' }).format(named) || spoken('second', '0')
}

export const Data = Object.assign(FigureRow, { DurationValue })

/** Row of figures with the height of one line. Figures that don't fit wrap to a second line, which is hidden. */
const Row = kitElement('div')<{ gap: number; isLarge: boolean }>(({ gap, isLarge, theme: { mode } }) => ({
  display: 'flex',
  flex: 1,
  flexWrap: 'wrap',
  columnGap: gap,
  minWidth: 0,
  height: isLarge ? '3.6rem' : '2.8rem',
  overflow: 'hidden',
  color: paletteColorForMode('grey3', 'grey13', mode),
  fontFamily,
  fontSize: isLarge ? '1.8rem' : '1.4rem',
  lineHeight: isLarge ? '2.4rem' : '1.6rem',
  fontVariantNumeric: 'tabular-nums',
}))

const Figure = kitElement('div')({ whiteSpace: 'nowrap' })
const Value = kitElement('div')({ fontWeight: 600 })

const quiet = { fontWeight: 'normal' } as const
const Small = kitElement('span')(quiet, { fontSize: '0.8em', lineHeight: 1 })

const Caption = kitElement('div')(quiet, ({ theme: { mode } }) => ({
  height: '1.2rem',
  color: paletteColorForMode('grey7', 'grey10', mode),
  fontSize: '1.1rem',
  lineHeight: '1.2rem',
}))
