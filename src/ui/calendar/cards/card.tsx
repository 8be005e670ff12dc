/*
 * Builds the frame of a card and the parts that screens nest in it. The card looks up the shape
 * for its orientation and puts it in a context together with its state. Parts such as the picture,
 * title and icons read them there, so a screen passes layout and state to the card alone, and
 * these parts throw when rendered outside one. The frame decides whether the whole card acts as a
 * button, a link or a plain box, and sets the border colour that the footer shares.
 */
import type { CSSObject } from '@emotion/react'
import styled from '@emotion/styled'
import { observer } from 'mobx-react-lite'
import type { ComponentPropsWithRef, ComponentType, MouseEvent, ReactNode } from 'react'
import { RacePriority } from '../../../enums/calendar'
import { translate } from '../../../members/locale/catalog'
import { linkReset, PressableTag } from '../../kit/buttons'
import { focusVisibleRing } from '../../kit/focus'
import type { IconProps } from '../../kit/icons/icon'
import {
  CheckCircleIcon,
  CyclingIcon,
  GolfIcon,
  GroupIcon,
  HikingIcon,
  KayakingIcon,
  OtherActivityIcon,
  PaddleBoardIcon,
  RaceIcon,
  RowingIcon,
  RunningIcon,
  SkiingIcon,
  StrengthIcon,
  SwimmingIcon,
  WalkingIcon,
  YogaIcon,
} from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { Heading, oneLine, Paragraph } from '../../kit/text'
import { colorPalette, paletteColorForMode } from '../../kit/tokens'
import { Data } from './card-figures'
import { Difficulty, Meta, ProgressionCompletedZone, ProgressionLevelDelta } from './card-meta'
import { CardContext, type CardLook, type Shape, shapes, useWorkoutCardContext } from './card-shape'
import { GroupWorkoutAthletes, OverlayIcons, OverlayTitle, SyncFooter } from './card-signs'
import { WorkoutCardVariant } from './figures'
import { messages } from './messages'

export { CardOrientation, useWorkoutCardContext } from './card-shape'

/**
 * The `onClick` of a div is left out and declared again with an optional event, so that a handler
 * can also be called without one.
 */
export interface CardProps extends CardLook, Omit<ComponentPropsWithRef<'div'>, 'onClick'> {
  onClick?: (event?: MouseEvent) => void
  /** Address that a click on the card opens. Ignored if the card has an `onClick`. */
  href?: string
  /** Makes the card neither a button nor a link, because the elements in it handle clicks. */
  noButton?: boolean
}

/**
 * The card with which all screens show workouts, planned activities, rides and races. A screen chooses which parts the card contains, such
 * as a picture; they adapt to its layout.
 */
function WorkoutCard({ variant, orientation, racePriority, isSkipped, isCompleted, noHover, ...props }: CardProps) {
  // These three are taken out of the attributes, so they reach the frame only through `element`.
  // With `noButton`, an `onClick` or `href` therefore has no effect.
  const { onClick, href, noButton, ...attributes } = props
  const shape = shapes[orientation]
  const look = { isRace: variant === WorkoutCardVariant.Race, isSkipped, noHover }
  // The order sets the precedence: `noButton`, then `onClick`, then `href`. A card with none of
  // them stays a div.
  const element = noButton ? {} : onClick ? { tag: PressableTag, onClick } : href ? { tag: 'a', href } : {}
  return (
    <CardContext value={{ variant, orientation, racePriority, isSkipped, isCompleted, noHover, shape }}>
      <Frame {...look} {...attributes} {...(element as object)} />
    </CardContext>
  )
}

// Layout

const Main = (props: ComponentPropsWithRef<'div'>) => <MainBox shape={useWorkoutCardContext().shape} {...props} />

/**
 * Flex items don't shrink below the width of their content by default. `minWidth: 0` here and in
 * the rows allows it, so that a long title is cut off instead of pushing past the card's edge.
 */
const Body = kitElement('div')({ display: 'flex', flex: 1, flexDirection: 'column', justifyContent: 'space-between', minWidth: 0 })

const BodyTopRow = kitElement('div')({ display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: 8, minWidth: 0 })
const BodyMiddleRow = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 4, minWidth: 0 })
const BodyBottomRow = kitElement('div')({ display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: 8, minWidth: 0 })

const Footer = kitElement('div')({
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'space-between',
  gap: 8,
  padding: 8,
  borderTop: '1px solid var(--card-frame)',
})

// Picture and title

interface ImageProps extends Pick<ComponentPropsWithRef<'img'>, 'src' | 'alt' | 'title' | 'decoding' | 'className' | 'onError'> {
  /** True if the picture is a map, which is cropped to fit. A chart is stretched instead. */
  isMap?: boolean
  /** Content over the picture. */
  children?: ReactNode
}

/** Picture on the card of a workout or activity, or the icon of its sport if there's no picture. */
function Image({ src, alt = '', isMap = false, className, children, ...picture }: ImageProps) {
  const { variant, shape } = useWorkoutCardContext()
  // Undefined for a variant without an entry, such as `Workout`. The box then stays empty but
  // keeps its size, so cards in a list remain aligned.
  const Sign = placeholders[variant]
  return (
    <ImageBox shape={shape} className={className}>
      {src ? (
        <>
          <img src={src} alt={alt} style={{ objectFit: isMap ? 'cover' : 'fill' }} {...picture} />
          {children}
        </>
      ) : (
        Sign && <Sign size={shape.placeholder} color="grey8" />
      )}
    </ImageBox>
  )
}

/**
 * Consulted only when there's no picture. Variants may be left out, which is why the type is
 * partial and the icon is checked before it's rendered.
 */
const placeholders: Partial<Record<WorkoutCardVariant, ComponentType<IconProps>>> = {
  [WorkoutCardVariant.Bike]: CyclingIcon,
  [WorkoutCardVariant.SoloRide]: CyclingIcon,
  [WorkoutCardVariant.GroupRide]: GroupIcon,
  [WorkoutCardVariant.ZwiftRace]: RaceIcon,
  [WorkoutCardVariant.Race]: RaceIcon,
  [WorkoutCardVariant.Golf]: GolfIcon,
  [WorkoutCardVariant.Hike]: HikingIcon,
  [WorkoutCardVariant.Kayak]: KayakingIcon,
  [WorkoutCardVariant.Other]: OtherActivityIcon,
  [WorkoutCardVariant.Row]: RowingIcon,
  [WorkoutCardVariant.Run]: RunningIcon,
  [WorkoutCardVariant.Ski]: SkiingIcon,
  [WorkoutCardVariant.StandUpPaddleboard]: PaddleBoardIcon,
  [WorkoutCardVariant.StrengthTraining]: StrengthIcon,
  [WorkoutCardVariant.Swim]: SwimmingIcon,
  [WorkoutCardVariant.Walk]: WalkingIcon,
  [WorkoutCardVariant.Yoga]: YogaIcon,
}

/**
 * The heading is kept to one line, so its `title` attribute offers the full text on hover. An
 * attribute can't hold elements, so children other than a string get none.
 */
function Title({ children, className }: { children?: ReactNode; className?: string }) {
  const { shape } = useWorkoutCardContext()
  return (
    <TitleText level={shape.title} tag="h3" className={className} title={typeof children === 'string' ? children : undefined}>
      {children}
    </TitleText>
  )
}

/** Icons on a card: for a race, its priority; for other activities, a check mark if they are complete. */
const Icons = observer(() => {
  const { variant, racePriority, isCompleted, shape } = useWorkoutCardContext()
  // Compares with null and undefined rather than testing `RacePriority.None`, because only an
  // unset priority leads to the check mark. An activity with `None` gets no icon, even when it's
  // complete.
  if (racePriority === null || racePriority === undefined) {
    // The check mark is at least 16 pixels wide: a sign size of 13 is raised to 16, while the 20
    // of the large landscape card stays.
    return isCompleted ? <CheckCircleIcon color="green2" size={Math.max(16, shape.sign)} title={translate(messages.completed)} /> : null
  }
  // A priority on a card that isn't of the `Race` variant shows nothing, and no check mark takes
  // its place.
  if (variant !== WorkoutCardVariant.Race || racePriority === RacePriority.None) return null
  const name = translate(messages.racePriority)
  // The letter is the enum member's own name, so it isn't translated. The label joins it to the
  // translated words, as in "Race Priority B", because a letter alone would say little to a screen
  // reader.
  return (
    <Priority weight="bold" level="micro" role="img" title={name} aria-label={`${name} ${RacePriority[racePriority]}`}>
      {RacePriority[racePriority]}
    </Priority>
  )
})

/**
 * Attaches the parts to the component, so that screens import one name and write `Card.Title`. A
 * new part that needs the layout should read it from the context, as the others do.
 */
export const Card = Object.assign(WorkoutCard, {
  Main,
  Body,
  BodyTopRow,
  BodyMiddleRow,
  BodyBottomRow,
  Footer,
  Image,
  Title,
  Icons,
  Meta,
  OverlayIcons,
  Data,
  SyncFooter,
  // No screen uses the following parts of cards yet. Only the component gallery for developers shows them.
  GroupWorkoutAthletes,
  Difficulty,
  ProgressionCompletedZone,
  ProgressionLevelDelta,
  OverlayTitle,
})

interface FrameLook {
  isRace: boolean
  isSkipped?: boolean
  noHover?: boolean
}

/**
 * The border colour is a CSS variable because the footer's dividing line inherits it: on hover or
 * focus, one change recolours both. A race keeps its red there. A skipped card is faded to 0.3 and
 * becomes fully opaque on hover or focus, unless `noHover` is set.
 */
const Frame = kitElement('div')<FrameLook>(linkReset, focusVisibleRing, ({ isRace, isSkipped, noHover, theme: { mode } }) => {
  const frame = isRace ? colorPalette.red4 : paletteColorForMode('grey12', 'grey6', mode)
  return {
    '--card-frame': frame,
    display: 'block',
    minWidth: 0,
    border: '1px solid var(--card-frame)',
    borderRadius: 4,
    background: paletteColorForMode('white', 'grey2', mode),
    textAlign: 'start',
    cursor: noHover ? 'inherit' : 'pointer',
    opacity: isSkipped ? 0.3 : 1,
    ...(!noHover && {
      '&:hover, &:focus': { '--card-frame': isRace ? frame : paletteColorForMode('grey9', 'grey9', mode), opacity: 1 },
    }),
  }
})

const MainBox = kitElement('div')<{ shape: Shape }>(({ shape }) => ({
  display: 'flex',
  flexDirection: shape.isRow ? 'row' : 'column',
  gap: shape.isRow ? 12 : 8,
  padding: 8,
}))

/**
 * `shape.image` must follow `width`. A landscape shape replaces the 100% with its own width, such
 * as 180 by 120 pixels, while a portrait shape has only a height and keeps the full width. The
 * relative position anchors the badges and titles that lie over the picture.
 */
const ImageBox = kitElement('div')<{ shape: Shape }>(
  ({ shape, theme: { mode } }): CSSObject => ({
    position: 'relative',
    display: 'grid',
    flex: 'none',
    placeItems: 'center',
    width: '100%',
    ...shape.image,
    overflow: 'hidden',
    borderRadius: 2,
    background: paletteColorForMode('grey14', 'grey3', mode),
    '& > img': { display: 'block', width: '100%', height: '100%', minHeight: 0 },
  }),
)

/**
 * Takes up the free space in its row, which pushes the icons to the far end.
 */
const TitleText = styled(Heading)(oneLine, { flex: 1 })

/**
 * Width and line height of 18 with a radius of 9 make a circle around the letter.
 */
const Priority = kitElement(Paragraph)({
  flex: 'none',
  width: 18,
  borderRadius: 9,
  background: colorPalette.red2,
  color: colorPalette.white,
  lineHeight: '18px',
  textAlign: 'center',
})
