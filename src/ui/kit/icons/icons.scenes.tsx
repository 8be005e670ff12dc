import { Column, Row } from '../gallery/layout'
import { Paragraph } from '../text'
import * as icons from './icons'

export const Icons = () => (
  <Row>
    {Object.entries(icons).map(([name, Shown]) => (
      <Column key={name} style={{ width: 96, alignItems: 'center', gap: 4 }}>
        <Row style={{ gap: 8, alignItems: 'end' }}>
          <Shown size={32} />
          <Shown />
        </Row>
        <Paragraph level="micro">{name.replace('Icon', '')}</Paragraph>
      </Column>
    ))}
  </Row>
)
