import type { ComponentType } from 'react'
import { ActivityType } from '../../../enums/activity'
import type { IconProps } from './icon'
import {
  CyclingIcon,
  GolfIcon,
  HikingIcon,
  KayakingIcon,
  OtherActivityIcon,
  PaddleBoardIcon,
  RestIcon,
  RowingIcon,
  RunningIcon,
  SkiingIcon,
  StrengthIcon,
  SwimmingIcon,
  WalkingIcon,
  YogaIcon,
} from './icons'

export const activityTypeIcon = (type: ActivityType): ComponentType<IconProps> => icons[type] ?? OtherActivityIcon

const icons: Partial<Record<ActivityType, ComponentType<IconProps>>> = {
  [ActivityType.Cycling]: CyclingIcon,
  [ActivityType.Running]: RunningIcon,
  [ActivityType.Swimming]: SwimmingIcon,
  [ActivityType.Walking]: WalkingIcon,
  [ActivityType.Hiking]: HikingIcon,
  [ActivityType.StrengthTraining]: StrengthIcon,
  [ActivityType.Skiing]: SkiingIcon,
  [ActivityType.Golf]: GolfIcon,
  [ActivityType.Rowing]: RowingIcon,
  [ActivityType.Yoga]: YogaIcon,
  [ActivityType.StandUpPaddleBoarding]: PaddleBoardIcon,
  [ActivityType.Kayaking]: KayakingIcon,
  [ActivityType.Rest]: RestIcon,
}
