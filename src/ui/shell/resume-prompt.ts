import { autorun, compareStructural, reaction } from 'mobx'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { ChangeListener } from '../../db/changes'
import { translate } from '../../members/locale/catalog'
import type { MemberService } from '../../members/member-service'
import type { MemberSettingService } from '../../members/member-settings'
import { DeviceSettingKey } from '../../members/setting-keys'
import type { ModalConfig, ModalStore } from '../kit/modal/modal-store'
import type { RouteHistory } from '../kit/window-frame/route-history'
import { messages } from './messages'

/**
 * Screens on which the member isn't asked yet whether to resume an interrupted ride: it would disturb another ride, and the welcome screen
 * soon opens another screen by itself, which would close the resumed ride.
 */
const waitsFor = ['/workoutplayer/', '/welcome']

/** Asks the member after a crash whether to resume the interrupted ride, again and again until they have answered. */
export class ResumePrompt {
  constructor(
    private readonly settings: Pick<MemberSettingService, 'value' | 'clearCrashedRide' | 'markCrashedRidePresented'>,
    private readonly members: Pick<MemberService, 'current'>,
    private readonly findRide: (id: string) => Promise<{ readonly name: string } | null | undefined>,
    /** Calls the listener with the ids of deleted rides. Returns a function that removes the listener. */
    private readonly onRidesDeleted: (listener: ChangeListener) => () => void,
    private readonly route: Pick<RouteHistory, 'location' | 'push'>,
    private readonly modals: ModalStore,
    /** Returns true while a dialog of `ModalService` is open, which `modals` doesn't know about. The question has to wait for it. */
    private readonly isBusy: () => boolean,
    private readonly log: TaggedLogger,
  ) {}

  /** Asks as soon as there's an interrupted ride. Returns a function that stops asking. */
  init(): () => void {
    let withdraw = () => {}
    const end = reaction(
      () => this.#offer,
      ({ rideId }) => {
        withdraw()
        withdraw = rideId ? this.#present(rideId) : () => {}
      },
      { fireImmediately: true, equals: compareStructural },
    )
    return () => {
      end()
      withdraw()
    }
  }

  get #offer(): { memberId: number | null; rideId?: string } {
    const memberId = this.members.current?.id ?? null
    const { pathname } = this.route.location
    if (memberId === null || waitsFor.some((path) => pathname.startsWith(path))) return { memberId }
    return { memberId, rideId: this.settings.value(DeviceSettingKey.CrashedRideId) || undefined }
  }

  #present(rideId: string): () => void {
    const { modals, settings } = this
    let dialog: ModalConfig | undefined
    let isOver = false
    let stopWaiting = () => {}
    const withdraw = () => {
      isOver = true
      stopWaiting()
      stopListening()
      if (dialog && modals.config === dialog) modals.closeModal()
    }
    const resume = () => {
      withdraw()
      this.route.push(`/workoutplayer/${rideId}`)
    }
    const dismiss = () => {
      withdraw()
      settings.clearCrashedRide(rideId).catch((error) => this.log.logWithIndexing('Failed to dismiss recovery prompt', error))
    }
    // The member may have deleted the ride on another device, and a sync deletes it here while the question is open.
    const stopListening = this.onRidesDeleted((ids) => {
      if (ids.includes(rideId)) dismiss()
    })
    const begin = async () => {
      const ride = await this.findRide(rideId)
      if (isOver) return
      if (!ride) return settings.clearCrashedRide(rideId)
      // If another dialog replaces the question, the question opens again afterwards.
      stopWaiting = autorun(() => {
        if (modals.isShown || this.isBusy()) return
        dialog = {
          testId: 'resumeCrashedRideModal',
          basicModalProps: {
            title: translate(messages.resumeTitle),
            text: translate(messages.resumeText, { name: ride.name }),
            // Focuses the "Resume" button, so that pressing Enter by accident doesn't discard the interrupted ride.
            primaryButton: { content: translate(messages.resume), onClick: resume, autoFocus: true },
            secondaryButton: { content: translate(messages.close), onClick: dismiss },
          },
          onDismiss: dismiss,
        }
        modals.openModal(dialog)
        settings.markCrashedRidePresented(rideId)
      })
    }
    begin().catch((error) => this.log.logWithIndexing('Failed to show resume workout modal', error))
    return withdraw
  }
}
