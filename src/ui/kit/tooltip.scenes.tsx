/*
 * Sample tooltips to look at, each scene a component without props. `Toggles` leaves its bubbles
 * closed until they're used, while the other scenes pass `active`, so their bubbles show without
 * any pointer or focus. The padding matters there, as a bubble without room flips or shifts away
 * from the place the scene asks for.
 */
import { Button } from './buttons'
import { TextInput } from './fields/text-input'
import { Column, Narrow, Row } from './gallery/layout'
import { InformationIcon, SettingsIcon } from './icons/icons'
import { Paragraph } from './text'
import { Tooltip } from './tooltip'

const explanation = 'Working sets refer to the number of sets other than warmup.'

/**
 * An icon with `ariaLabel` gets the role of an image, the button receives its description itself,
 * and the inline text is named by its content. The disabled tooltip renders no bubble at all.
 */
export const Toggles = () => (
  <Row style={{ padding: '80px 60px' }}>
    <Tooltip toggleElement={<InformationIcon />} ariaLabel="About working sets" title="Working Sets" text={explanation} />
    <Tooltip isToggleInteractive toggleElement={<Button variant="secondary">Record</Button>} text="Listen to your own microphone." />
    <Paragraph>
      Ridden at <Tooltip inline toggleElement="0.82 IF" text="Intensity Factor" />
    </Paragraph>
    <Tooltip isDisabled toggleElement={<SettingsIcon />} ariaLabel="Settings" text="Never seen" />
  </Row>
)

/**
 * Literal types, as `placement` doesn't accept a plain string.
 */
const sides = ['top', 'right', 'bottom', 'left'] as const

export const Open = () => (
  <Row style={{ padding: '100px 120px', gap: 160 }}>
    {sides.map((side) => (
      <Tooltip
        key={side}
        active
        placement={side}
        toggleElement={<InformationIcon />}
        ariaLabel={`Opens at the ${side}`}
        text={`To the ${side}`}
      />
    ))}
  </Row>
)

/**
 * Without padding at the sides, the first bubble would overflow the edge if centred on its icon,
 * so it's shifted to stay 8 px inside. `large` raises the maximum width from 280 to 348 px.
 */
export const Contents = () => (
  <Column style={{ padding: '100px 0', gap: 120 }}>
    <Tooltip active toggleElement={<InformationIcon />} ariaLabel="At the edge" title="Working Sets" text={explanation} />
    <Tooltip
      active
      large
      placement="right"
      toggleElement={<InformationIcon />}
      ariaLabel="Large"
      text={`${explanation} Sets should be challenging.`}
    />
    <Tooltip
      active
      error
      isToggleInteractive
      placement="bottom-start"
      style={{ width: 240 }}
      toggleElement={<TextInput label="FTP" defaultValue="0" hasError />}
      text="Your FTP must be between 30 and 600 watts."
    />
    <Tooltip active hideArrow placement="right" backgroundColor="white" toggleElement={<InformationIcon />} ariaLabel="White">
      <Paragraph level="small">Dark text on white</Paragraph>
    </Tooltip>
  </Column>
)

export const German = () => (
  <Narrow style={{ paddingTop: 160 }}>
    <Tooltip
      active
      toggleElement={<InformationIcon />}
      ariaLabel="Arbeitssätze"
      title="Trainingsbelastungsberechnungsgrundlagen"
      text="Schwellenleistungsbestimmungsergebnisse werden nach jeder Fahrt berücksichtigt."
    />
  </Narrow>
)
