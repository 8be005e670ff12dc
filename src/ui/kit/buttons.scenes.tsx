import { Button, type ButtonProps, PressableTag, UnstyledButton } from './buttons'
import { Column, Narrow, Row } from './gallery/layout'
import { CloseIcon, PauseIcon, PlayIcon, PlusIcon, StarIcon } from './icons/icons'
import { Paragraph } from './text'
import { colorPalette } from './tokens'

const levels = ['small', 'medium', 'large'] as const

const Variant = ({ variant }: Pick<ButtonProps, 'variant'>) => (
  <Row>
    {levels.map((level) => (
      <Button key={level} variant={variant} level={level}>
        <PlusIcon />
        Add device
      </Button>
    ))}
    <Button variant={variant} disabled>
      Disabled
    </Button>
    <Button variant={variant} isLoading>
      Saving changes
    </Button>
  </Row>
)

export const Variants = () => (
  <Column>
    <Variant variant="primary" />
    <Variant variant="secondary" />
    <div style={{ padding: 16, background: colorPalette.blue1 }}>
      <Variant variant="overlay" />
    </div>
  </Column>
)

export const Provisional = () => <Variant variant="temp" />

export const Shapes = () => (
  <Column style={{ width: '100%' }}>
    <Row>
      {levels.map((level) => (
        <Button key={level} variant="secondary" level={level} isSquare aria-label={`Close, ${level}`}>
          <CloseIcon />
        </Button>
      ))}
      <Button href="https://glimmerfenn.example">Link</Button>
      <UnstyledButton>
        <Paragraph tag="span">Unstyled</Paragraph>
      </UnstyledButton>
    </Row>
    <Button stretch="wide">Wide</Button>
    <Button stretch="fullWidth" variant="secondary">
      Full width
    </Button>
    <Button fullWidthMobile>Full width on phones</Button>
  </Column>
)

export const Icons = () => (
  <Row>
    <Button variant="secondary">
      <StarIcon color="yellow" />
      Own colour
    </Button>
    <Button variant="secondary" level="large">
      <StarIcon size={24} />
      Own size
    </Button>
    <Button variant="secondary" isSquare aria-label="Pause">
      <PauseIcon size={48} />
    </Button>
    <Button isSquare aria-label="Play">
      <PlayIcon size={72} />
    </Button>
  </Row>
)

export const Pressable = () => (
  <Row>
    {[undefined, false, true].map((isActive) => (
      <PressableTag key={String(isActive)} isActive={isActive} onClick={() => {}} style={{ padding: 16, border: '1px solid' }}>
        <Paragraph>{isActive === undefined ? 'A card' : isActive ? 'Pressed' : 'Not pressed'}</Paragraph>
      </PressableTag>
    ))}
    <PressableTag disabled onClick={() => {}} style={{ padding: 16 }}>
      <Paragraph>Disabled</Paragraph>
    </PressableTag>
  </Row>
)

export const German = () => (
  <Narrow>
    {levels.map((level) => (
      <Button key={level} level={level}>
        <PlusIcon />
        Herzfrequenzmessgurt hinzufügen
      </Button>
    ))}
    <Button variant="secondary" stretch="fullWidth" isLoading={false}>
      Schwellenleistungsbestimmung
    </Button>
    <Row style={{ width: '100%' }}>
      <Button>Trainingsplan fortsetzen</Button>
      <Button variant="secondary">Abbrechen</Button>
    </Row>
    <PressableTag onClick={() => {}} style={{ padding: 16, border: '1px solid' }}>
      <Paragraph>Schwellenleistungsbestimmungsergebnisse</Paragraph>
    </PressableTag>
  </Narrow>
)
