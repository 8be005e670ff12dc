import { Row } from './gallery/layout'
import { scenePoints as points } from './scene-points'
import { WorkoutProfile } from './workout-profile'

export const Profiles = () => (
  <Row>
    <WorkoutProfile workout={{ points }} width={48} height={32} />
    <WorkoutProfile workout={{ points }} width={177} height={118} />
    <WorkoutProfile workout={{ points }} width={177} height={118} isOutside />
  </Row>
)
