import { observer } from 'mobx-react-lite'
import { use, useEffect, useState } from 'react'
import { translate } from '../../../members/locale/catalog'
import { MemberSettingService } from '../../../members/member-settings'
import { MemberSettingKey } from '../../../members/setting-keys'
import { kitElement } from '../../kit/kit-element'
import { Layer } from '../../kit/layers/layer'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { WorkoutDetailsView } from '../addresses'
import { useService } from '../use-view-model'
import { messages } from './messages'
import { TourStepCard, type TourTarget } from './popover'

const entry: TourTarget = { id: 'alternatesGuideTarget', caret: { position: 'bottom-right', offset: { top: -12, left: 190 } } }
const duration: TourTarget = { id: 'workoutAlternatesDuration', caret: { position: 'bottom-right', offset: { left: 72 } } }

/** Milliseconds until the side panel is open and shows the workout. */
const panelTime = 450

/** Card that points out, once for each member, that a workout's details list similar workouts. */
export const AlternatesGuide = observer(() => {
  const { logger } = use(ScreenServicesContext)
  const settings = useService(MemberSettingService)
  const route = use(RouteHistoryContext)
  const { pathname, search, hash, state } = route.location
  const isAtAlternates = state?.workoutDetailsView === WorkoutDetailsView.Alternates
  const [isIntroOver, setIntroOver] = useState(isAtAlternates)
  if (isAtAlternates && !isIntroOver) setIntroOver(true)
  const [hasTarget, setHasTarget] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setHasTarget(document.getElementById(entry.id) !== null), panelTime)
    return () => clearTimeout(timer)
  }, [])
  // Hides the card even if "seen" can't be stored, because the card covers the window.
  const [isOver, setOver] = useState(false)

  if (!hasTarget || isOver || !settings.value(MemberSettingKey.ShowAlternatesGuide)) return null
  const showAlternates = () => route.replace(pathname + search + hash, { ...state, workoutDetailsView: WorkoutDetailsView.Alternates })
  const finish = () => {
    setOver(true)
    settings
      .addOrUpdate(MemberSettingKey.ShowAlternatesGuide, false)
      .catch((error) => logger('Tour').logWithIndexing("The end of the guide to alternates can't be stored:", error))
  }
  const card = isIntroOver
    ? { title: messages.durationTitle, text: messages.durationText, button: messages.gotIt, onClick: finish, target: duration }
    : { title: messages.alternatesTitle, text: messages.alternatesText, button: messages.showMe, onClick: showAlternates, target: entry }
  return (
    <WholeWindow holdsFocus close={card.onClick}>
      {!isIntroOver && <Beside onClick={showAlternates} />}
      <TourStepCard
        title={translate(card.title)}
        description={translate(card.text)}
        button={{ text: translate(card.button), onClick: card.onClick }}
        target={card.target}
        style={{ width: 395 }}
      />
    </WholeWindow>
  )
})

const WholeWindow = kitElement(Layer)({ position: 'fixed', inset: 0 })
const Beside = kitElement('div')({ position: 'absolute', inset: 0 })
