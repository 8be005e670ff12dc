/*
 * Builds a legend from flags: each `show` flag that is set adds one entry, a small mark with a
 * label beside it. The label comes from the matching prop or else from the translated messages.
 * The marks are empty spans that get their shape and colours from styles, partly depending on the
 * theme's mode.
 */
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { translate } from '../../../members/locale/catalog'
import { kitElement } from '../kit-element'
import { Paragraph } from '../text'
import { currentTheme } from '../theme/theme'
import { colorPalette, paletteColorForMode, pickForMode } from '../tokens'
import { messages } from './messages'

/**
 * The entries keep the order in which the component lists them, whatever the order of the props.
 * Without any flag the legend is an empty row.
 */
export interface ProgressionsChartLegendProps {
  showCurrent?: boolean
  currentLabel?: string
  showProjected?: boolean
  projectedLabel?: string
  showLatest?: boolean
  latestLabel?: string
  showNewLevel?: boolean
  /**
   * This is the text of the entry that `showNewLevel` turns on, not another flag.
   */
  showNewLevelLabel?: string
  showAdjusted?: boolean
  adjustedLabel?: string
  /**
   * Its mark is the same thin bar as for `showLatest`, so only the labels tell these two entries
   * apart.
   */
  showWorkoutTarget?: boolean
  workoutTargetLabel?: string
  /** Space between two entries of the legend, in pixels. */
  keyGap?: number
}

/** The legend of a chart with the member's level in each training zone. */
export const ProgressionsChartLegend = observer(({ keyGap = 40, ...props }: ProgressionsChartLegendProps) => (
  <Keys style={{ gap: keyGap }}>
    {props.showCurrent && (
      <Key label={props.currentLabel ?? translate(messages.current)}>
        <RedBlock />
        <Bar />
      </Key>
    )}
    {props.showProjected && (
      <Key label={props.projectedLabel ?? translate(messages.projected)}>
        <ProjectedSquare />
      </Key>
    )}
    {props.showLatest && (
      <Key label={props.latestLabel ?? translate(messages.latest)}>
        <Bar />
      </Key>
    )}
    {props.showNewLevel && (
      <Key label={props.showNewLevelLabel ?? translate(messages.newLevel)}>
        <RedSquare />
      </Key>
    )}
    {props.showAdjusted && (
      <Key label={props.adjustedLabel ?? translate(messages.adjusted)}>
        <AdjustedSquare />
      </Key>
    )}
    {props.showWorkoutTarget && (
      <Key label={props.workoutTargetLabel ?? translate(messages.workoutTarget)}>
        <Bar />
      </Key>
    )}
  </Keys>
))

const Key = ({ label, children }: { label: string; children: ReactNode }) => (
  <KeyWrapper>
    {children}
    <Paragraph
      tag="span"
      level="micro"
      weight="semibold"
      color={pickForMode({ light: 'grey7', dark: 'white' } as const, currentTheme().mode)}
      style={{ marginInlineStart: 8 }}
    >
      {label}
    </Paragraph>
  </KeyWrapper>
)

const Keys = kitElement('div')({ display: 'flex', flexWrap: 'wrap', alignItems: 'center' })
/**
 * Being flex items, the marks take on their width and height, which inline spans would ignore.
 */
const KeyWrapper = kitElement('div')({ display: 'flex', alignItems: 'center' })

/**
 * With `border-box`, the dashed border of `ProjectedSquare` counts towards the 12 pixels, so it is
 * as large as the squares without a border.
 */
const square = { boxSizing: 'border-box', width: 12, height: 12 } as const
const RedSquare = kitElement('span')(square, { background: colorPalette.red })
/**
 * Two pixels narrower than the square it builds on: together with the `Bar` beside it, the mark is
 * 12 pixels wide again.
 */
const RedBlock = kitElement(RedSquare)({ width: 10 })
const AdjustedSquare = kitElement('span')(square, ({ theme }) => ({ background: paletteColorForMode('grey12', 'grey6', theme.mode) }))
const ProjectedSquare = kitElement('span')(square, ({ theme }) => ({
  background: paletteColorForMode('grey14', 'grey3', theme.mode),
  border: `1px dashed ${paletteColorForMode('grey10', 'grey7', theme.mode)}`,
}))
/**
 * At 16 pixels it is taller than the squares. Centred beside `RedBlock`, it stands out by two
 * pixels above and below, much as a level's line does in the chart.
 */
const Bar = kitElement('span')(({ theme }) => ({
  width: 2,
  height: 16,
  background: paletteColorForMode('grey2', 'grey12', theme.mode),
}))
