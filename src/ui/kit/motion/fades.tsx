import { type CSSProperties, type ReactNode, useEffect, useState } from 'react'
import { fadeIn } from '../buttons'
import { kitElement } from '../kit-element'

/** Fades in once, when it appears. */
export const FadeIn = kitElement('div')({ animation: `${fadeIn} 300ms ease-out` })

interface OpacityFadeProps {
  show: boolean
  /** In milliseconds, 300 when missing. */
  animationDuration?: number
  style?: CSSProperties
  children?: ReactNode
}

/** Keeps the place of what it hides, so that nothing moves when that appears. */
export const OpacityFade = ({ show, animationDuration = 300, style, children }: OpacityFadeProps) => {
  const transition = `opacity ${animationDuration}ms ease-out, visibility ${animationDuration}ms`
  // What nobody sees can't be pressed either.
  return <div style={{ opacity: show ? 1 : 0, visibility: show ? 'visible' : 'hidden', transition, ...style }}>{children}</div>
}

export interface FadeOutProps {
  /** Milliseconds until the content goes, counted anew whenever it changes. Without them it stays. */
  removeAfter?: number
  /** Fades on entering. */
  enter?: boolean
  /** Fades on leaving. */
  exit?: boolean
  /** Of each fade, 150 ms when missing. */
  duration?: number
  /** The content has gone. */
  onExit?: () => void
  children?: ReactNode
}

/** Shows something for a while. */
export function FadeOut({ removeAfter, enter, exit = false, duration = 150, onExit, children }: FadeOutProps) {
  const [stage, setStage] = useState<'shown' | 'leaving' | 'gone'>('shown')
  // biome-ignore lint/correctness/useExhaustiveDependencies: only new content starts the time again.
  useEffect(() => {
    setStage('shown')
    if (!removeAfter) return
    const leave = setTimeout(() => setStage('leaving'), removeAfter)
    const end = setTimeout(
      () => {
        setStage('gone')
        onExit?.()
      },
      removeAfter + (exit ? duration : 0),
    )
    return () => {
      clearTimeout(leave)
      clearTimeout(end)
    }
  }, [children])
  if (stage === 'gone') return null
  return (
    <Fading duration={duration} enters={enter} isLeaving={stage === 'leaving'}>
      {children}
    </Fading>
  )
}

const Fading = kitElement('div')<{ duration: number; enters?: boolean; isLeaving: boolean }>(({ duration, enters, isLeaving }) => ({
  animation: enters ? `${fadeIn} ${duration}ms` : undefined,
  opacity: isLeaving ? 0 : 1,
  transition: `opacity ${duration}ms`,
}))
