import { createContext, use } from 'react'
import type { RacePriority } from '../../../enums/calendar'
import type { HeadingLevel } from '../../kit/tokens'
import type { WorkoutCardVariant } from './figures'

/** A card's shape: landscape in lists, portrait in grids. */
export enum CardOrientation {
  Landscape = 0,
  LandscapeSmall = 1,
  Portrait = 2,
  PortraitLarge = 3,
}

export interface Shape {
  isRow: boolean
  /** Picture size in pixels. Without a `width`, the picture is as wide as the card. */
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
  /** Priority of a race. If unset, the card shows whether its item is complete. */
  racePriority?: RacePriority | null
  /** True if the planned day has passed and the activity wasn't done. */
  isSkipped?: boolean
  isCompleted?: boolean
  /** Turns hover effects off. */
  noHover?: boolean
}

interface CardContextValue extends CardLook {
  shape: Shape
}

export const CardContext = createContext<CardContextValue | null>(null)

/** Returns the shape and state of the card around the calling component. */
export function useWorkoutCardContext(): CardContextValue {
  const card = use(CardContext)
  if (!card) throw new Error('useWorkoutCardContext must be used within a WorkoutCard provider')
  return card
}
