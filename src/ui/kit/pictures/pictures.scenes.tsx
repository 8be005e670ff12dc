import { Column, Row } from '../gallery/layout'
import { Paragraph } from '../text'

const pictures = import.meta.glob<string>('./*.svg', { eager: true, import: 'default' })

export const Pictures = () => (
  <Row style={{ alignItems: 'start' }}>
    {Object.entries(pictures).map(([path, address]) => (
      <Column key={path} style={{ gap: 4 }}>
        <img src={address} alt="" width={300} />
        <Paragraph level="micro">{path.slice(2)}</Paragraph>
      </Column>
    ))}
  </Row>
)
