/*
 * Draws the feedback components in their variants, side by side, one scene for each exported
 * component. The props are fixed, and handlers do nothing, except in the scene of the saved
 * message, which keeps a state to show and hide it. The last scene repeats several of the
 * components with long German words in a narrow space.
 */
import { useState } from 'react'
import { Button } from '../buttons'
import { Column, Narrow, Row } from '../gallery/layout'
import { CalendarIcon, DeviceIcon } from '../icons/icons'
import { Paragraph } from '../text'
import { NavBar } from '../window-frame/nav-bar'
import { CircularProgressbar } from './circular-progressbar'
import { EmptyStatePanel } from './empty-state-panel'
import { InlineNotification } from './inline-notification'
import { ProgressBar } from './progress-bar'
import { SavedMessage } from './saved-message'
import { Skeleton } from './skeleton'

/**
 * `as const` keeps the literal names, which the `type` prop can then accept without a cast.
 */
const types = ['info', 'success', 'error', 'warning', 'update', 'resume', 'banner'] as const
const nothing = () => {}

/**
 * An `undefined` in the list of sizes leaves the size to the component's own default, and its key
 * becomes an empty text. The box of 320 px limits the stretched notification, whose long message
 * comes as children instead of `text`.
 */
export const Notifications = () => (
  <Row style={{ alignItems: 'start' }}>
    <Column>
      {types.map((type) => (
        <InlineNotification key={type} type={type} text={`Type "${type}"`} />
      ))}
    </Column>
    <Column>
      <InlineNotification size="small" text="Small" />
      <InlineNotification size="large" type="error" text="Large" />
      <InlineNotification type="success" icon={false} text="Without its icon" />
      <InlineNotification iconName={CalendarIcon} text="With another icon" />
      <InlineNotification text="To be clicked" onClick={nothing} animate />
      <Row>
        {(['small', undefined, 'large'] as const).map((size) => (
          <InlineNotification key={size ?? ''} bubble type="error" icon={false} size={size} text="3" />
        ))}
      </Row>
    </Column>
    <div style={{ width: 320 }}>
      <InlineNotification type="error" size="stretch" useCloseButton onClose={nothing} style={{ paddingInlineEnd: 32 }}>
        The ride could not be saved. Please try again.
      </InlineNotification>
    </div>
  </Row>
)

/**
 * A fragment keeps the notification and the bar direct siblings, with no layout element between
 * them.
 */
export const AcrossTheTop = () => (
  <>
    <InlineNotification type="error" position="top" text="Currently Offline – Please check your connection" />
    <NavBar back />
  </>
)

export const Saved = () => {
  // Starts as shown, so the scene has something to see before the first click. The button flips
  // the value instead of setting it, so both appearing and disappearing can be watched, for both
  // messages at once.
  const [isShown, setShown] = useState(true)
  return (
    <Column style={{ position: 'relative', width: 320 }}>
      <Button onClick={() => setShown(!isShown)}>Save</Button>
      <SavedMessage show={isShown} />
      <SavedMessage show={isShown} static text="Copied" />
    </Column>
  )
}

/**
 * The bars take a fraction from 0 to 1, the circles a percentage from 0 to 100. A circle needs
 * `percentageOfCircleToShow`, as its default of 0 leaves no arc. In the second circle, 70%
 * progress on an arc of 75% covers 0.7 × 75 = 52.5% of the full circle. Its text is independent of
 * the progress.
 */
export const Progress = () => (
  <Column style={{ width: 400, alignItems: 'stretch' }}>
    {[0, 0.426, 1].map((done) => (
      <ProgressBar key={done} percentComplete={done} aria-label="Download" />
    ))}
    <ProgressBar percentComplete={0.7} thickness={10} backgroundColor="blue1" fillColor="blue5" aria-label="Upload" />
    <Row>
      <CircularProgressbar percentage={42} percentageOfCircleToShow={100} text="42%" styles={{ root: { width: 120 } }} />
      <CircularProgressbar
        percentage={70}
        strokeWidth={12}
        percentageOfCircleToShow={75}
        text="240"
        textDetail="watts"
        styles={{ root: { width: 120 } }}
      />
    </Row>
  </Column>
)

/**
 * A radius of 40, half of the side of 80, turns the square into a circle. The inline one stands
 * within a line of text.
 */
export const Skeletons = () => (
  <Column style={{ width: 400, alignItems: 'stretch' }}>
    <Skeleton count={3} gap={12} />
    <Skeleton width={80} height={80} borderRadius={40} />
    <Skeleton baseColor="blue1" highlightColor="blue3" />
    <Paragraph tag="div">
      Level <Skeleton inline width={40} height={16} />
    </Paragraph>
  </Column>
)

/**
 * The button is passed as children, so it lands below the text.
 */
export const Empty = () => (
  <EmptyStatePanel icon={DeviceIcon} headline="No Devices" text="Turn the pedals to wake your sensors, then search again.">
    <Button>Search</Button>
  </EmptyStatePanel>
)

/**
 * Long compound words offer no space at which a line could break, which shows how each size copes
 * with a text wider than its place.
 */
export const German = () => (
  <Narrow>
    {(['small', undefined, 'large', 'stretch'] as const).map((size) => (
      <InlineNotification key={size ?? ''} type="error" size={size} text="Trainingsbelastungsberechnungsgrundlagen fehlen" />
    ))}
    <InlineNotification position="top" text="Zurzeit offline – bitte die Internetverbindung überprüfen" />
    <SavedMessage show static text="Schwellenleistungsbestimmung gespeichert" />
    <CircularProgressbar percentage={42} percentageOfCircleToShow={100} text="42 %" textDetail="abgeschlossen" />
    <EmptyStatePanel
      icon={DeviceIcon}
      headline="Keine Herzfrequenzmessgeräte gefunden"
      text="Trainingsbelastungsberechnungsgrundlagen brauchen ein Messgerät."
    >
      <Button>Leistungsmessgeräte suchen</Button>
    </EmptyStatePanel>
  </Narrow>
)
