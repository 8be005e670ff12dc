import { systemClock } from '../../../core/clock'
import { TaggedLogger } from '../../../core/logging/tagged-logger'
import { ready } from '../../../core/services'
import { deviceDetails, dynamicContents, trainers } from '../../../db/seed/devices'
import { VirtualPowerOptionsForm } from '../../../devices/model/virtual-power-options-form'
import { DomainDbContext } from '../../../domain/context'
import { DeviceDetailService } from '../../../domain/devices/details'
import type { Trainer } from '../../../domain/trainers'
import type { Member } from '../../../members/member'
import { standIn } from './test-devices'

// Sample devices, trainers and help texts for tests and sample screens.

export const helpTexts = [
  standIn(DeviceDetailService, {
    devicesBySensor: async (sensorType) => deviceDetails.filter((one) => one.sensorType === sensorType),
    getDeviceDetails(device, report) {
      report(deviceDetails.find((one) => one.sensorType === device.sensorType) ?? null)
      return () => {}
    },
  }),
  standIn(DomainDbContext, {
    dynamicContents: { get: async (id) => dynamicContents.find((one) => one.id === id) } as DomainDbContext['dynamicContents'],
  }),
]

const lineOf = (id: number | null): Trainer[] => {
  const row = trainers.find((one) => one.id === id)
  return row ? [...lineOf(row.parentId), row as unknown as Trainer] : []
}

/** Creates the form in which a member chooses their trainer's model. `trainerId` is the model chosen so far; 0 means none. */
export function wattloomForm(trainerId: number, save = async () => {}) {
  const entityList = trainers.map((row) => ({ ...row, line: lineOf(row.id) }) as unknown as Trainer)
  const current = { trainerId } as Member
  const members = {
    current,
    async updateAndSyncInBackground(changes: Partial<Member>) {
      await save()
      Object.assign(current, changes)
    },
  }
  const form = new VirtualPowerOptionsForm({ load: async () => {}, entityList }, members, systemClock, new TaggedLogger('', { log() {} }))
  return ready(form, VirtualPowerOptionsForm)
}
