import { createContext, use } from 'react'
import type { RacePriority } from '../../../enums/calendar'
import type { HeadingLevel } from '../../kit/tokens'
import type { WorkoutCardVariant } from './figures'

/** A card's shape. Lists take those that lie, grids those that stand. */
export enum CardOrientation {
  Landscape = 0,
  LandscapeSmall = 1,
  Portrait = 2,
  PortraitLarge = 3,
}

export interface Shape {
  isRow: boolean
  /** In pixels, as all sizes here. A card that stands has a picture as wide as itself. */
  image: { width?: number; height: number }
  placeholder: number
  sign: number
  title: HeadingLevel
  /** Between figures. */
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
  /** Without one, the card shows whether its item is complete. */
  racePriority?: RacePriority | null
  /** Its day has passed without it. */
  isSkipped?: boolean
  isCompleted?: boolean
  /** Nothing happens under the pointer. */
  noHover?: boolean
}

interface CardContextValue extends CardLook {
  shape: Shape
}

export const CardContext = createContext<CardContextValue | null>(null)

/** The card around a part. */
export function useWorkoutCardContext(): CardContextValue {
  const card = use(CardContext)
  if (!card) throw new Error('useWorkoutCardContext must be used within a WorkoutCard provider')
  return card
}
