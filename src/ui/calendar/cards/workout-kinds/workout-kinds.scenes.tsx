/*
 * Lays out every entry of the drawings table as an image captioned with its key. Odd positions
 * pass true as the second argument of workoutKindSvg, so the scene exercises both values.
 */
import { Column, Row } from '../../../kit/gallery/layout'
import { Paragraph } from '../../../kit/text'
import { svgAddress } from '../pictures'
import { drawings, workoutKindSvg } from './drawings'

export const Drawings = () => (
  <Row style={{ alignItems: 'start' }}>
    {Object.keys(drawings).map((kind, index) => (
      <Column key={kind} style={{ gap: 2 }}>
        <img src={svgAddress(workoutKindSvg(kind, index % 2 > 0))} alt="" width={138} height={85} style={{ background: '#151515' }} />
        <Paragraph level="micro">{kind}</Paragraph>
      </Column>
    ))}
  </Row>
)
