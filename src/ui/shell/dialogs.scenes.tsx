import { useState } from 'react'
import { MessageBus } from '../../core/bus/message-bus'
import { newContainer, ready } from '../../core/services'
import { displayLanguage, translate } from '../../members/locale/catalog'
import { messages } from '../../player/view-model/messages'
import { Column } from '../kit/gallery/layout'
import { BannerNotificationService, type BannerProps, NotificationBanner } from './banner'
import { type ModalConfig, ModalService } from './service-modal/modal-service'
import { ServiceModal } from './service-modal/service-modal'
import { ServicesContext } from './use-view-model'

function Dialog({ config }: { config: ModalConfig }) {
  const [services] = useState(() => {
    const modals = new ModalService(new MessageBus(), 'main')
    modals.openModal(config)
    const container = newContainer()
    ready(modals, ModalService).bind(container)
    return container
  })
  return (
    <ServicesContext value={services}>
      <ServiceModal />
    </ServicesContext>
  )
}

const question = (): ModalConfig => ({
  title: translate(messages.endWorkout),
  text: translate(messages.endWorkoutText),
  primaryActionText: translate(messages.saveAndClose),
  secondaryActionText: translate(messages.discardAndClose),
  cancelButtonText: translate(messages.cancel),
})

export const Question = () => <Dialog config={{ ...question(), hasClose: true, subText: translate(messages.pedalToResume) }} />
/** A dialog keeps the language in which it was opened, so another language needs a new `key`. */
export const German = () => <Dialog key={displayLanguage()} config={question()} />
export const Loading = () => <Dialog config={{ ...question(), isLoading: true }} />
export const NewFtp = () => <Dialog config={{ component: 'NewFTP', size: 'fullscreen', props: { currentFtp: 230, suggestedFtp: 241 } }} />

function Notice(props: BannerProps) {
  const [service] = useState(() => {
    const shown = new BannerNotificationService()
    shown.show('scene', props)
    return shown
  })
  return <NotificationBanner service={service} />
}

export const Notices = () => (
  <Column>
    <Notice text={translate(messages.started)} onClose={() => {}} />
    <Notice type="update" text={translate(messages.paused)} />
    <Notice
      type="error"
      text={translate(messages.noFtp)}
      primaryActionText={translate(messages.resume)}
      primaryAction={() => {}}
      onClose={() => {}}
    />
  </Column>
)
