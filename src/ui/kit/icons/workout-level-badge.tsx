import type { ReactNode } from 'react'
import { WorkoutRecommendation } from '../../../enums/progression'
import { colorPalette, type PaletteColor } from '../tokens'
import { Icon, type IconProps } from './icon'

/** An icon that shows by its colour and shape how hard a workout is for the member. */
export const WorkoutLevelBadge = ({ level, size = 20, ...props }: IconProps & { level: WorkoutRecommendation }) => {
  const { color, mark } = badges[level]
  return (
    <Icon size={size} {...props}>
      <circle cx="24" cy="24" r="24" fill={colorPalette[color]} />
      <g fill="none" stroke={colorPalette.white} strokeWidth="5" strokeLinecap="round" strokeLinejoin="round">
        {mark}
      </g>
    </Icon>
  )
}

/** Draws arrows above each other. More of them stand for a harder workout. */
const arrows = (count: number) => {
  const tops = Array.from({ length: count }, (_, at) => 25 + count * 4.5 - at * 9)
  return <path d={tops.map((y) => `M14 ${y}l10-8 10 8`).join('')} />
}

const badges: Record<WorkoutRecommendation, { color: PaletteColor; mark: ReactNode }> = {
  [WorkoutRecommendation.Unknown]: { color: 'grey7', mark: <path d="M14 24h0M24 24h0M34 24h0" /> },
  [WorkoutRecommendation.Recovery]: { color: 'blue2', mark: <path d="M14 24h20" /> },
  [WorkoutRecommendation.Achievable]: { color: 'green1', mark: arrows(1) },
  [WorkoutRecommendation.Productive]: { color: 'green1', mark: arrows(2) },
  [WorkoutRecommendation.Stretch]: { color: 'brown1', mark: arrows(3) },
  [WorkoutRecommendation.Breakthrough]: { color: 'purple2', mark: <path d="M26 11 15 27h9l-2 10 11-16h-9z" /> },
  [WorkoutRecommendation['Not Recommended']]: { color: 'red2', mark: <path d="M24 12v14M24 36h0" /> },
}
