import { type CSSProperties, type ReactNode, useEffect, useState } from 'react'
import { fadeIn } from '../buttons'
import { kitElement } from '../kit-element'

/** Fades its content in once, when it appears. */
export const FadeIn = kitElement('div')({ animation: `${fadeIn} 300ms ease-out` })

interface OpacityFadeProps {
  show: boolean
  /** Duration of the fade in milliseconds. Defaults to 300. */
  animationDuration?: number
  style?: CSSProperties
  children?: ReactNode
}

/** Fades its content in and out. Hidden content keeps its space, so that nothing moves. */
export const OpacityFade = ({ show, animationDuration = 300, style, children }: OpacityFadeProps) => {
  const transition = `opacity ${animationDuration}ms ease-out, visibility ${animationDuration}ms`
  // Hidden content must not be clickable.
  return <div style={{ opacity: show ? 1 : 0, visibility: show ? 'visible' : 'hidden', transition, ...style }}>{children}</div>
}

export interface FadeOutProps {
  /** Milliseconds until the content disappears. New content starts the time again. Without this value, the content stays. */
  removeAfter?: number
  /** Fades the content in. */
  enter?: boolean
  /** Fades the content out. */
  exit?: boolean
  /** Duration of each fade in milliseconds. Defaults to 150. */
  duration?: number
  /** Called when the content has disappeared. */
  onExit?: () => void
  children?: ReactNode
}

/** Shows its content for a limited time, and can fade it in and out. */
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
