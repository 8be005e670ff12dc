import { getContainer } from '../core/services'
import { SYNC_WORKER_STARTED_CHANNEL } from '../core/sync-worker-channels'
import { machine } from '../platform/machine'
import { setupSyncContainer, syncWorkerReady } from '../sync/worker'
import { connect, member, memberIsKnown } from './services'

export const services = [member]

export async function start() {
  // If a newer sync worker has replaced this one while it was starting, this one does nothing.
  if (!machine.atStart[SYNC_WORKER_STARTED_CHANNEL]) return
  setupSyncContainer(getContainer())
  await connect()
  await memberIsKnown()
  syncWorkerReady(getContainer(), machine)
}
