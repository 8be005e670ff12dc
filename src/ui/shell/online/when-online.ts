import { OnlineService } from '../../../api/online'
import { RequestSender } from '../../../api/request-sender'
import { getContainer } from '../../../core/services'
import { modalStore } from '../../kit/modal/modal-store'
import { offlineDialog } from './offline-dialog'

export const openOfflineDialog = (online: OnlineService) =>
  modalStore.openModal({ basicModalProps: offlineDialog(online, modalStore.closeModal) })

/**
 * Sends a request that changes data at the web service. If that can't be reached, the member is told, and the promise rejects with
 * `OfflineWriteBlocked`.
 */
export const sendWhenOnline = <T>(request: () => Promise<T>): Promise<T> => getContainer().get(RequestSender).send(request)

/** Runs an action that makes no sense offline. Returns true if it ran; otherwise the member is told why not. */
export function runIfOnline<Args extends unknown[]>(action: (...args: Args) => unknown, ...args: Args): boolean {
  const online = getContainer().get(OnlineService)
  if (online.isOnline) action(...args)
  else openOfflineDialog(online)
  return online.isOnline
}
