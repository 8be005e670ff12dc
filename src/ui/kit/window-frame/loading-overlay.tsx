import { useEffect, useState } from 'react'
import { Logo } from '../icons/logo'
import { kitElement } from '../kit-element'
import { Loader } from '../spinner'
import { Paragraph } from '../text'
import { BackgroundImage } from './backgrounds'

/** Covers the whole window while the application is busy. The messages are shown one after another, and the last one stays. */
export function LoadingOverlay({ loadingMessages = [] }: { loadingMessages?: readonly string[] }) {
  const message = useCyclingMessage(loadingMessages)
  return (
    <>
      <BackgroundImage />
      <Layer>
        <Corner>
          {message && (
            <Paragraph level="small" color="white" style={{ fontStyle: 'italic' }}>
              {message}...
            </Paragraph>
          )}
          <Loader size={24} variant="overlay" />
        </Corner>
        <Logo variant="badge" size={110} color="white" />
      </Layer>
    </>
  )
}

function useCyclingMessage(messages: readonly string[]) {
  const [index, setIndex] = useState(0)
  const last = messages.length - 1
  useEffect(() => {
    if (index >= last) return
    const timer = setTimeout(() => setIndex(index + 1), 2000)
    return () => clearTimeout(timer)
  }, [index, last])
  return messages[Math.min(index, last)]
}

const Layer = kitElement('div')({
  position: 'absolute',
  inset: 'var(--title-bar-height, 0px) 0 0',
  zIndex: 200,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
})

const Corner = kitElement('div')({ position: 'absolute', top: 32, insetInlineEnd: 32, display: 'flex', alignItems: 'center', gap: 20 })
