import { use } from 'react'
import { MemberRole } from '../../enums/member'
import { MemberRoles } from '../../members/member'
import { MemberService } from '../../members/member-service'
import { sceneRide } from '../player/scene-ride'
import { WorkoutPlayerScreen } from '../player/screen'
import { RideScreen } from '../player/test-screen'
import { standIn } from '../settings/devices/test-devices'
import { ModalService } from '../shell/service-modal/modal-service'
import { SurveyAnswerProvider } from './motivation-bar'

const waiting = sceneRide(0)
const running = sceneRide(1)

const services = [
  standIn(MemberService, { current: null, roles: new MemberRoles([MemberRole.MotivationSurvey]) }),
  standIn(ModalService, { openModal() {} }),
]

const Ride = ({ ride, ...size }: { ride: ReturnType<typeof sceneRide>; width?: number; height?: number }) => (
  <RideScreen player={use(ride).player} services={services} {...size}>
    <SurveyAnswerProvider>
      <WorkoutPlayerScreen />
    </SurveyAnswerProvider>
  </RideScreen>
)

export const BeforeTheRide = () => <Ride ride={waiting} />
export const InLargeWindow = () => <Ride ride={waiting} width={1920} height={1080} />
export const RideHasBegun = () => <Ride ride={running} />
export const German = () => <Ride ride={waiting} />
