import { useState } from 'react'
import { Button } from '../buttons'
import { TextInput } from '../fields/text-input'
import evening from '../pictures/evening.svg'
import { Heading, Paragraph } from '../text'
import { SurfaceTheme } from '../theme/theme-provider'
import { ThemeMode } from '../tokens'
import { FullScreenOverlay } from './full-screen-overlay'
import { Modal, type ModalProps } from './modal'
import { BasicModalContent } from './modal-content'

/** A dialog that is open from the start. The button opens it again. */
const Shown = (props: ModalProps) => {
  const [isShown, setShown] = useState(true)
  return (
    <>
      <Button onClick={() => setShown(true)}>Open</Button>
      <Modal {...props} isShown={isShown} hide={() => setShown(false)} />
    </>
  )
}

const nothing = () => {}
const text = "The ride of 14:05 ended without being saved. You can go on where you stopped, or keep what's there."
const answers = {
  primaryButton: { content: 'Resume', onClick: nothing },
  secondaryButton: { content: 'Save', onClick: nothing },
  tertiaryButton: { content: 'Discard this ride', onClick: nothing },
}

export const Question = () => (
  <Shown>
    <BasicModalContent title="Resume Your Ride?" text={text} {...answers} />
  </Shown>
)

export const WithPicture = () => (
  <Shown>
    <BasicModalContent
      image={{ src: evening, alt: 'A rider by the fen in the evening', height: 240 }}
      title="New Workouts"
      primaryButton={{ content: 'Got it!', onClick: nothing }}
    />
  </Shown>
)

export const Busy = () => (
  <Shown isLoading>
    <BasicModalContent title="Resume Your Ride?" text={text} {...answers} />
  </Shown>
)

export const FullWindow = () => (
  <Shown variant="fullscreen" backgroundBlur showCloseText>
    <BasicModalContent title="Resume Your Ride?" text={text} {...answers} />
  </Shown>
)

export const OwnContent = () => (
  <SurfaceTheme mode={ThemeMode.Dark}>
    <Shown ariaLabel="Name of the plan" backgroundColor="blue1">
      <div style={{ width: 320, padding: 48 }}>
        <TextInput label="Name" defaultValue="Winter base" />
      </div>
    </Shown>
  </SurfaceTheme>
)

export const Overlay = () => (
  <FullScreenOverlay name="Workout" onClose={nothing}>
    <Heading>Workout Complete</Heading>
    <Paragraph>Well done!</Paragraph>
  </FullScreenOverlay>
)

export const German = () => (
  <Shown>
    <BasicModalContent
      title="Schwellenleistungsbestimmung wiederholen?"
      text="Trainingsbelastungsberechnungsgrundlagen werden dabei ersetzt."
      primaryButton={{ content: 'Schwellenleistung bestimmen', onClick: nothing }}
      secondaryButton={{ content: 'Trainingsplan beibehalten', onClick: nothing }}
      tertiaryButton={{ content: 'Schwellenleistungsbestimmungsverfahren', onClick: nothing }}
    />
  </Shown>
)
