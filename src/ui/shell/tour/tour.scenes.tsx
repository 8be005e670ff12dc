import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { messages } from './messages'
import { TourStepCard, type TourTarget } from './popover'

function Step({ position }: { position: TourTarget['caret']['position'] }) {
  const isBelow = position.startsWith('top')
  return (
    <div style={{ position: 'fixed', inset: 0, pointerEvents: 'none' }}>
      <Button id={position} variant="secondary" style={{ position: 'absolute', left: 260, [isBelow ? 'top' : 'bottom']: 20 }}>
        {position}
      </Button>
      <TourStepCard
        title={translate(messages.controlTitle)}
        description={translate(messages.controlText)}
        button={{ text: translate(messages.letsRide), onClick: () => {} }}
        stepCount="3/7"
        target={{ id: position, caret: { position } }}
      />
    </div>
  )
}

export const Below = () => <Step position="top-left" />
export const Above = () => <Step position="bottom-center" />
export const German = () => <Step position="top-center" />
