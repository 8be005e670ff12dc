import styled from '@emotion/styled'
import { observer } from 'mobx-react-lite'
import { roundToDigits } from '../../../../domain/helpers/numbers'
import { displayLanguage, translate } from '../../../../members/locale/catalog'
import { numberText } from '../../../../members/locale/number-text'
import { kitElement } from '../../../kit/kit-element'
import { Paragraph } from '../../../kit/text'
import { paletteColorForMode } from '../../../kit/tokens'
import { figureNames } from '../messages'
import type { RideDetailViewModel } from '../models/ride-detail'

export interface MetricTileProps {
  label: string
  /** Value of a figure such as power. Numbers are formatted in the member's language. */
  value: number | string
  unit?: string
  /** The value as it was planned. */
  potential?: number | string | null
}

/** A figure, such as average power, above its label. Its unit and planned value are small, so that the digits stand out. */
export const MetricTile = ({ label, value, unit, potential }: MetricTileProps) => (
  <Tile>
    <Value tag="dd">
      {textOf(value)}
      {unit && <Small>&nbsp;{unit}</Small>}
      {potential ? <Small>&nbsp;/&nbsp;{textOf(potential)}</Small> : null}
    </Value>
    <Label tag="dt">{label}</Label>
  </Tile>
)

const textOf = (value: number | string) =>
  typeof value === 'number' ? value.toLocaleString(displayLanguage(), { maximumFractionDigits: 3 }) : value

/** Grid for figures, with four in a row. All columns are equally wide, whatever they contain. */
export const FigureGrid = kitElement('dl')({
  display: 'grid',
  gridTemplateColumns: 'repeat(4, minmax(0, 1fr))',
  gap: '12px 8px',
  margin: 0,
})

const Tile = kitElement('div')({ display: 'flex', flexDirection: 'column', minWidth: 0 })

const Value = styled(Paragraph)({
  fontSize: '1.8rem',
  fontWeight: 600,
  fontVariantNumeric: 'tabular-nums',
  lineHeight: '2.4rem',
  whiteSpace: 'nowrap',
})

/** Small text beside a large number. Its line height is 0, so that it doesn't make the line higher. */
const Small = kitElement('span')({ fontSize: '1.2rem', fontWeight: 400, lineHeight: 0 })

const Label = styled(Paragraph)(({ theme: { mode } }) => ({
  fontSize: '1.2rem',
  lineHeight: '1.6rem',
  color: paletteColorForMode('grey6', 'grey10', mode),
  hyphens: 'auto',
}))

/** Shows all figures of a workout or activity that have a value, such as duration and average power. */
export const Figures = observer(({ model }: { model: RideDetailViewModel }) => (
  <FigureGrid>
    {figuresOf(model).map((tile) => (tile.value ? <MetricTile key={tile.label} {...tile} value={tile.value} /> : null))}
  </FigureGrid>
))

type Figure = Omit<MetricTileProps, 'value'> & { value: MetricTileProps['value'] | null }

export function figuresOf(model: RideDetailViewModel): Figure[] {
  const { isOutside, workout, workoutRecord, avgGradient, speedLabel } = model
  const hasIntensity = workout !== null || workoutRecord?.hasPowerData
  const isSteep = avgGradient !== null && Math.abs(avgGradient) >= 1
  const figure = (name: keyof typeof figureNames, value: Figure['value'], others?: Partial<Figure>) => ({
    label: translate(figureNames[name]),
    value,
    ...others,
  })
  return [
    figure('duration', model.durationFormatted),
    figure('tss', model.tss, { potential: model.potentialTss }),
    figure('intensityFactor', hasIntensity ? hundredths(model.intensityFactor) : null, {
      potential: hundredths(model.potentialIntensityFactor),
    }),
    figure('kilojoules', model.kj, { potential: model.potentialKj }),
    figure('normalizedPower', model.normalizedPower),
    figure('distance', model.distance, { unit: model.distanceLabel }),
    figure('speed', isOutside ? model.speed : null, { unit: speedLabel }),
    figure('maxSpeed', isOutside ? model.maxSpeed : null, { unit: speedLabel }),
    figure('power', model.averagePower),
    figure('maxPower', model.maxPower),
    figure('heartRate', model.averageHeartRate),
    figure('maxHeartRate', model.maxHeartRate),
    figure('cadence', model.averageCadence),
    figure('maxCadence', model.maxCadence),
    figure('grade', isSteep ? roundToDigits(avgGradient, 0) : null, { unit: '%' }),
    figure('elevationGain', model.elevationGain, { unit: model.elevationGainLabel }),
  ]
}

const hundredths = (value: number | null) => (value ? numberText(value, 2) : null)
