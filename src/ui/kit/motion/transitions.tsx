import { Children, type CSSProperties, cloneElement, isValidElement, type ReactElement, type ReactNode, useEffect, useState } from 'react'
import { useElementRect } from '../element-size'
import { type Spring, transitionSpring, useSpringValue } from './spring'

/** How content is shown and hidden: a fixed style, or a function that returns the style for a progress from 0 (hidden) to 1 (shown). */
type Animation = CSSProperties | ((progress: number) => CSSProperties)

export const resolveAnimationStyle = (progress: number, animation?: Animation) =>
  typeof animation === 'function' ? animation(progress) : animation

interface PresenceProps {
  show: boolean
  animation?: Animation
  /** Removes the content from the page while it's hidden. Defaults to true. */
  useMount?: boolean
  /** Called whenever the animation's progress changes, with a number from 0 (hidden) to 1 (shown). */
  interpolate?: (progress: number) => void
}

export interface SpringTransitionProps extends PresenceProps {
  config?: Spring
  children?: ReactNode | ((progress: number) => ReactNode)
}

/** Shows and hides its content with an animation, whose style is applied to each child. */
export function SpringTransition({
  show,
  config = transitionSpring,
  interpolate,
  animation,
  useMount: isUnmounted = true,
  children,
}: SpringTransitionProps) {
  const progress = Math.max(0, useSpringValue(show ? 1 : 0, config))
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new callback is no change of progress.
  useEffect(() => void interpolate?.(progress), [progress])
  if (isUnmounted && !show && progress === 0) return null
  if (typeof children === 'function') return children(progress)
  return animation ? withStyle(children, resolveAnimationStyle(progress, animation)) : children
}

const withStyle = (children: ReactNode, style?: CSSProperties) =>
  Children.map(children, (child) =>
    isValidElement(child)
      ? cloneElement(child as ReactElement<{ style?: CSSProperties }>, {
          style: { ...(child.props as { style?: CSSProperties }).style, ...style },
        })
      : child,
  )

export interface AnimatedPresenceProps extends PresenceProps {
  hideOverflow?: boolean
  /** Animates the height of the content, so that everything below moves smoothly. Defaults to true. */
  shrinkSpace?: boolean
  children?: ReactNode
}

export function AnimatedPresence({ hideOverflow = true, shrinkSpace = true, animation, children, ...props }: AnimatedPresenceProps) {
  const [content, setContent] = useState<HTMLElement | null>(null)
  const { height } = useElementRect(content)
  if (!shrinkSpace)
    return (
      <SpringTransition animation={animation} {...props}>
        {children}
      </SpringTransition>
    )
  return (
    <SpringTransition {...props}>
      {(progress) => (
        <div style={{ position: 'relative', height: height * progress, overflow: hideOverflow ? 'hidden' : undefined }}>
          <div ref={setContent} style={{ position: 'absolute', width: '100%', ...resolveAnimationStyle(progress, animation) }}>
            {children}
          </div>
        </div>
      )}
    </SpringTransition>
  )
}

const fade = (progress: number) => ({ opacity: progress })

export const FadeTransition = (props: Omit<AnimatedPresenceProps, 'animation' | 'hideOverflow'>) => (
  <AnimatedPresence {...props} animation={fade} hideOverflow={false} />
)

export interface SlideTransitionProps extends AnimatedPresenceProps {
  /** The side from which the content slides in: -1 is above, 1 is below. */
  direction?: number
  distance?: number
  metric?: string
}

export const SlideTransition = ({
  direction = -1,
  distance = 100,
  metric = '%',
  animation,
  hideOverflow = false,
  ...props
}: SlideTransitionProps) => (
  <AnimatedPresence
    hideOverflow={hideOverflow}
    animation={(progress) => ({
      transform: `translateY(${(1 - progress) * direction * distance}${metric})`,
      ...resolveAnimationStyle(progress, animation),
    })}
    {...props}
  />
)

export const SlideFadeTransition = (props: Omit<SlideTransitionProps, 'animation' | 'hideOverflow'>) => (
  <SlideTransition {...props} animation={fade} />
)
