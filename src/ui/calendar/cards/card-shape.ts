import { createContext, use } from 'react'
import type { RacePriority } from '../../../enums/calendar'
import type { HeadingLevel } from '../../kit/tokens'
import type { WorkoutCardVariant } from './figures'

/** Layout of a workout's card: landscape in lists, portrait in grids. */
export enum CardOrientation {
  Landscape = 0,
  LandscapeSmall = 1,
  Portrait = 2,
  PortraitLarge = 3,
}

export interface Shape {
  isRow: boolean
  /** Size of the card's picture in pixels. Without a `width`, the picture is as wide as the card. */
  image: { width?: number; height: number }
  placeholder: number
  sign: number
  title: HeadingLevel
  /** Space between figures in pixels. */
  gap: number
}

export const shapes: Record<CardOrientation, Shape> = {
  [CardOrientation.Landscape]: { isRow: true, image: { width: 180, height: 120 }, placeholder: 44, sign: 20, title: 4, gap: 16 },
  [CardOrientation.LandscapeSmall]: { isRow: true, image: { width: 94, height: 68 }, placeholder: 32, sign: 13, title: 7, gap: 16 },
  [CardOrientation.Portrait]: { isRow: false, image: { height: 82 }, placeholder: 44, sign: 13, title: 8, gap: 12 },
  [CardOrientation.PortraitLarge]: { isRow: false, image: { height: 100 }, placeholder: 44, sign: 13, title: 7, gap: 16 },
}

export interface CardLook {
  variant: WorkoutCardVariant
  orientation: CardOrientation
  /** Priority of a race. If it's unset, the card has a check mark when its activity is complete. */
  racePriority?: RacePriority | null
  /** True if the day for which the activity was planned has passed without it being done. */
  isSkipped?: boolean
  isCompleted?: boolean
  /** Turns hover effects off. */
  noHover?: boolean
}

interface CardContextValue extends CardLook {
  shape: Shape
}

export const CardContext = createContext<CardContextValue | null>(null)

/** React hook for the parts of a card: returns the layout and state of the card in which they are. */
export function useWorkoutCardContext(): CardContextValue {
  const card = use(CardContext)
  if (!card) throw new Error('useWorkoutCardContext must be used within a WorkoutCard provider')
  return card
}
