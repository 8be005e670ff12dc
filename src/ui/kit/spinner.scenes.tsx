import { Row } from './gallery/layout'
import { LoadingSpinner } from './spinner'
import { colorPalette } from './tokens'

export const Spinners = () => (
  <Row>
    {[16, 32, 64].map((size) => (
      <LoadingSpinner key={size} size={size} />
    ))}
    <Row style={{ padding: 16, background: colorPalette.red }}>
      <LoadingSpinner variant="overlay" title="Saving" />
    </Row>
  </Row>
)
