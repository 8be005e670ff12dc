import { AnimatePresence } from 'motion/react'
import { useState } from 'react'
import { Button } from '../buttons'
import { Column, Narrow, Row } from '../gallery/layout'
import { Heading, Paragraph } from '../text'
import { colorPalette, ThemeMode } from '../tokens'
import { BackgroundImageFront, BlurInBackground, FadeInLayer, FadeLayer } from './backgrounds'
import { Card } from './card'
import { LoadingOverlay } from './loading-overlay'
import { NavBar } from './nav-bar'
import { TitleBar } from './title-bar'

export const WithoutSystemFrame = () => (
  <div style={{ height: 120, overflow: 'hidden', background: colorPalette.black }}>
    <TitleBar hasSystemFrame={false}>
      <Paragraph color="grey11" style={{ padding: 24 }}>
        The window's own strip
      </Paragraph>
    </TitleBar>
  </div>
)

export const Loading = () => <LoadingOverlay loadingMessages={['Signing you in', 'Updating your career']} />

export const Backgrounds = () => {
  const [isMorning, setMorning] = useState(true)
  return (
    <div style={{ position: 'relative', height: 400, overflow: 'hidden' }}>
      <BlurInBackground />
      <AnimatePresence>
        {isMorning && (
          <FadeLayer key="morning">
            <BackgroundImageFront />
          </FadeLayer>
        )}
      </AnimatePresence>
      <FadeInLayer style={{ zIndex: 2, padding: 24 }}>
        <Button onClick={() => setMorning(!isMorning)}>{isMorning ? 'Evening' : 'Morning'}</Button>
      </FadeInLayer>
    </div>
  )
}

export const NavBars = () => (
  <Column style={{ alignItems: 'stretch' }}>
    <NavBar back>
      <Button>Search for Devices</Button>
    </NavBar>
    <NavBar back justify="center" level="secondary">
      <Heading level={7}>Devices</Heading>
    </NavBar>
    <NavBar theme={ThemeMode.Light}>
      <Button variant="secondary">Always light</Button>
    </NavBar>
  </Column>
)

export const Cards = () => (
  <Row style={{ alignItems: 'stretch' }}>
    <Card>
      <Paragraph>A card</Paragraph>
    </Card>
    <Card darkBorder>
      <Paragraph>Dark border</Paragraph>
    </Card>
    <Card lighter to="/devices">
      <Paragraph>A link to the devices</Paragraph>
    </Card>
    <Card disabled to="/devices">
      <Paragraph>Disabled</Paragraph>
    </Card>
    <Card outdoorSelected>
      <Paragraph style={{ padding: 16 }}>Baxter</Paragraph>
    </Card>
    <Card theme={ThemeMode.Light}>
      <Paragraph>Always light</Paragraph>
    </Card>
  </Row>
)

export const German = () => (
  <Narrow style={{ alignItems: 'stretch' }}>
    <NavBar back>
      <Button>Leistungsmessgeräte suchen</Button>
    </NavBar>
    <NavBar justify="center">
      <Heading level={7}>Herzfrequenzmessgeräteverwaltung</Heading>
    </NavBar>
    <Card outdoorSelected>
      <Paragraph>Schwellenleistungsbestimmungsergebnisse</Paragraph>
    </Card>
  </Narrow>
)
