import {
  SYNC_WORKER_READY_CHANNEL,
  SYNC_WORKER_SHUTDOWN_CHANNEL,
  SYNC_WORKER_STARTED_CHANNEL,
  type SyncWorkerShutdown,
} from '../core/sync-worker-channels'
import { callMain } from '../core/window-calls'
import { machine } from '../platform/machine'
import { connect, member, memberIsKnown } from './services'

export const services = [member]

export async function start() {
  // Another has taken its place meanwhile.
  if (!machine.atStart[SYNC_WORKER_STARTED_CHANNEL]) return
  machine.on(SYNC_WORKER_SHUTDOWN_CHANNEL, async ({ id }: SyncWorkerShutdown) => {
    await finishWriting()
    machine.send(SYNC_WORKER_SHUTDOWN_CHANNEL, { id, phase: 'drained' } satisfies SyncWorkerShutdown)
  })
  await connect()
  await memberIsKnown()
  machine.send(SYNC_WORKER_READY_CHANNEL)
}

/** Our turn comes when all transactions that were begun before are over. */
async function finishWriting() {
  await callMain(machine, 'release-transaction-lock', await callMain(machine, 'aquire-transaction-lock'))
}
