import { OnlineService } from '../../../api/online'
import { RequestSender } from '../../../api/request-sender'
import { getContainer } from '../../../core/services'
import { modalStore } from '../../kit/modal/modal-store'
import { offlineDialog } from './offline-dialog'

export const openOfflineDialog = (online: OnlineService) =>
  modalStore.openModal({ basicModalProps: offlineDialog(online, modalStore.closeModal) })

/** For what changes data at the web service. Fails with `OfflineWriteBlocked` when the member has read that it can't be reached. */
export const sendWhenOnline = <T>(request: () => Promise<T>): Promise<T> => getContainer().get(RequestSender).send(request)

/** For what makes no sense offline. Answers whether it ran; otherwise the member reads why not. */
export function runIfOnline<Args extends unknown[]>(action: (...args: Args) => unknown, ...args: Args): boolean {
  const online = getContainer().get(OnlineService)
  if (online.isOnline) action(...args)
  else openOfflineDialog(online)
  return online.isOnline
}
