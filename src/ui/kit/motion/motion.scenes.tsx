import { useState } from 'react'
import { Button } from '../buttons'
import { Column, Row } from '../gallery/layout'
import { Paragraph } from '../text'
import { ConfettiOverlay } from './confetti-overlay'
import { FadeIn, FadeOut } from './fades'
import { AnimatedCount, FormattedNumber } from './numbers'
import { SpringListTransition } from './spring-list-transition'
import { AnimatedPresence, FadeTransition, SlideFadeTransition, SlideTransition } from './transitions'

const transitions = { AnimatedPresence, FadeTransition, SlideTransition, SlideFadeTransition }

export const Transitions = () => {
  const [isShown, setShown] = useState(true)
  return (
    <Column style={{ alignItems: 'stretch' }}>
      <Row>
        <Button onClick={() => setShown(!isShown)}>{isShown ? 'Hide' : 'Show'}</Button>
        <Paragraph>
          <AnimatedCount count={isShown ? 87.5 : 12} /> of <FormattedNumber value={1234.5} />
        </Paragraph>
      </Row>
      {Object.entries(transitions).map(([name, Transition]) => (
        <Transition key={name} show={isShown}>
          <Paragraph>{name}</Paragraph>
        </Transition>
      ))}
      {isShown && (
        <SpringListTransition
          items={['First', 'Second', 'Third']}
          keyOf={(item) => item}
          from={{ opacity: 0, x: 40 }}
          enter={{ opacity: 1, x: 0 }}
          trail={200}
        >
          {(item) => <Paragraph>{item}</Paragraph>}
        </SpringListTransition>
      )}
      {isShown && (
        <>
          <FadeIn>
            <Paragraph>FadeIn</Paragraph>
          </FadeIn>
          <FadeOut enter exit duration={600} removeAfter={10_000}>
            <Paragraph>FadeOut after ten seconds</Paragraph>
          </FadeOut>
        </>
      )}
    </Column>
  )
}

export const Confetti = () => {
  const [runs, setRuns] = useState(false)
  return (
    <ConfettiOverlay runConfetti={runs}>
      <Button onClick={() => setRuns(!runs)}>{runs ? 'Again' : 'Celebrate'}</Button>
    </ConfettiOverlay>
  )
}
