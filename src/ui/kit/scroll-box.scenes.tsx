import { Row } from './gallery/layout'
import { ScrollBox, type ScrollBoxProps } from './scroll-box'
import { Paragraph } from './text'

const Example = ({ lines = 20, width, ...props }: ScrollBoxProps & { lines?: number; width?: number }) => (
  <div style={{ width: 200, height: 240, border: '1px solid #838383' }}>
    <ScrollBox {...props}>
      <div style={{ width }}>
        {Array.from({ length: lines }, (_, line) => `Workout ${line + 1}`).map((text) => (
          <Paragraph key={text}>{text}</Paragraph>
        ))}
      </div>
    </ScrollBox>
  </div>
)

export const ScrollBoxes = () => (
  <Row>
    <Example />
    <Example level="secondary" gradient />
    <Example level="secondary" width={500} />
    <Example level="secondary" lines={10} />
  </Row>
)
