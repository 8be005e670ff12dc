/*
 * Draws both kinds of link in four sizes, then with options such as an underline, a border or an
 * icon on the right. A link with `href` opens the address outside of the application, and one with
 * only `onClick` is drawn as a button.
 */
import { Column, Narrow, Row } from './gallery/layout'
import { ExternalLinkIcon } from './icons/icons'
import { ExternalLink, TextLink } from './links'

const address = 'https://glimmerfenn.example/help'
/**
 * `ExternalLink` has a fifth level, `default`, which the links without a `level` below show.
 */
const levels = ['micro', 'small', 'medium', 'large'] as const

export const Links = () => (
  <Column>
    <Row>
      {levels.map((level) => (
        <ExternalLink key={level} href={address} level={level} text={`Help, ${level}`} />
      ))}
      <ExternalLink href={address} underline text="Underlined" />
      <ExternalLink href={address} disabled text="Disabled" />
    </Row>
    <Row>
      {levels.map((level) => (
        <TextLink key={level} href={address} level={level} icon={ExternalLinkIcon} text="Learn More" />
      ))}
    </Row>
    <Row>
      <TextLink onClick={() => {}} icon={ExternalLinkIcon} iconSide="right" text="Icon on the right" />
      <TextLink onClick={() => {}} showBorder emphasis text="With a line" />
    </Row>
  </Column>
)

/**
 * Long German compounds in a narrow column show what happens when one word may not fit in a line.
 */
export const German = () => (
  <Narrow>
    {levels.map((level) => (
      <ExternalLink key={level} href={address} level={level} text="Trainingsbelastungsberechnungsgrundlagen" />
    ))}
    <TextLink href={address} icon={ExternalLinkIcon} text="Nutzungsbedingungen und Datenschutzerklärung" />
    <TextLink onClick={() => {}} icon={ExternalLinkIcon} iconSide="right" text="Leistungsbestimmungsverfahrensbeschreibung" />
  </Narrow>
)
