/*
 * Scenes that show the text components side by side: each level of headings, paragraphs and
 * labels, rules in both directions, text that is cut off, and formatted HTML. One scene repeats
 * them with long German words in a narrow column, where breaking and clamping matter most.
 */
import { FormattedText } from './formatted-text'
import { Column, Narrow, Row } from './gallery/layout'
import { Heading, HorizontalRule, Label, LineClamp, Paragraph } from './text'
import type { HeadingLevel } from './tokens'

/**
 * Used by two scenes. Levels 7 and 8 both become `h6` elements and differ only in style.
 */
const headings: HeadingLevel[] = [1, 2, 3, 4, 5, 6, 7, 8]

export const Headings = () => (
  <Column>
    {headings.map((level) => (
      <Heading key={level} level={level}>
        Sweet Spot {level}
      </Heading>
    ))}
  </Column>
)

/**
 * The same sentences in every level make the sizes comparable. They also fill the clamped text,
 * which shows two lines of them within 260 pixels.
 */
const story = 'Ride the first half at an even effort. Then hold your cadence while the target rises, and breathe out slowly.'

/**
 * The semibold sample mixes accented Latin letters, Cyrillic and digits, to show whether the font
 * covers them in the same style.
 */
export const Texts = () => (
  <Column>
    {(['extra-large', 'large', 'medium', 'small', 'micro'] as const).map((level) => (
      <Paragraph key={level} level={level}>
        {level}: {story}
      </Paragraph>
    ))}
    <Paragraph weight="semibold">Semibold, Größe, Ćwiczenie, Тренировка, 0123456789</Paragraph>
    <Paragraph weight="bold">Bold</Paragraph>
    <div style={{ width: 260 }}>
      <Paragraph tag="div">
        <LineClamp lines={2}>{story}</LineClamp>
      </Paragraph>
    </div>
  </Column>
)

/**
 * Has a paragraph, a list, bold text and a link, with a line break between the blocks.
 */
const markup = `<p>Three blocks at <b>sweet spot</b>. Read <a href="https://glimmerfenn.example">why</a>.</p>
  <ul><li>Stay seated</li><li>Drink in the rests</li></ul>`

export const Formatted = () => <FormattedText html={markup} />

/**
 * The first rule has no size and takes the available width. The vertical one turns its size into
 * the height: 3 pixels wide and 40 high.
 */
export const Labels = () => (
  <Column style={{ alignItems: 'stretch' }}>
    {(['small', 'default'] as const).map((level) => (
      <Row key={level}>
        <Label level={level}>Watts</Label>
        <Label level={level} hasTick>
          Heart rate
        </Label>
      </Row>
    ))}
    <HorizontalRule />
    <Row>
      <Label>Left</Label>
      <HorizontalRule isVertical size={40} thickness={3} color="red" />
      <Label>Right</Label>
    </Row>
  </Column>
)

/**
 * Shows the marking of provisional text, which `temp` adds to the usual style.
 */
export const Provisional = () => <Paragraph temp>This text isn't final.</Paragraph>

/**
 * Single words without spaces, which can't wrap between words. With `lines={1}`, the clamped one
 * may break after any letter, so the text fills its line up to the ellipsis.
 */
export const German = () => (
  <Narrow>
    {headings.map((level) => (
      <Heading key={level} level={level}>
        Schwellenleistung
      </Heading>
    ))}
    <Paragraph>Die Trainingsbelastungsberechnungsgrundlagen stehen in der Hilfe.</Paragraph>
    <Label hasTick>Durchschnittliche Herzfrequenz</Label>
    <Paragraph tag="div">
      <LineClamp lines={1}>Schwellenleistungsbestimmungsergebnisse</LineClamp>
    </Paragraph>
    <FormattedText html="<ul><li>Trainingsbelastungsberechnungsgrundlagen</li></ul>" />
  </Narrow>
)
