import { DateTime } from 'luxon'
import { autorun, observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { openTestContext } from '../../domain/test-context'
import { TrainerService } from '../../domain/trainers'
import type { Member } from '../../members/member'
import { VirtualPowerDevice } from './virtual-power-device'

test("power is estimated from speed and the trainer's power curve while no device measures it", async () => {
  const { db } = await openTestContext()
  const curve = { coefficientA: 0, coefficientB: 10, coefficientC: 0, coefficientD: 0 }
  const facts = { ...curve, sortOrder: 1, type: 1, updated: DateTime.utc(2024, 5, 1) }
  await db.trainers.saveBatch([
    { ...facts, id: 1, name: 'Acme', parentId: null, description: null },
    { ...facts, id: 2, name: 'Flow', parentId: 1, description: 'Acme Flow' },
    { ...facts, id: 3, name: 'Level 2', parentId: 2, description: 'Acme Flow, level 2' },
  ])
  const ride = observable({ smoothedSpeed: null as number | null, hasPower: false })
  const members = observable({ current: null as Member | null }, {}, { deep: false })
  const device = new VirtualPowerDevice(ride, members, new TrainerService(db))
  const seen = vi.fn()
  const stop = autorun(() => {
    const { trainerManufacturer: maker, trainerModel: model, trainerResistance: resistance } = device
    seen(device.power, device.isConnected, device.powerSource, maker?.name, model?.name, resistance?.name)
  })
  const change = (changes: object) => runInAction(() => Object.assign(ride, changes))
  const choose = (trainerId: number) => runInAction(() => (members.current = { trainerId } as Member))

  change({ smoothedSpeed: 32.19 })
  expect(seen).toHaveBeenLastCalledWith(null, false, null, undefined, undefined, undefined)
  choose(3)
  await vi.waitFor(() => expect(seen).toHaveBeenLastCalledWith(200, true, 'Acme Flow, level 2', 'Acme', 'Flow', 'Level 2'))
  choose(2)
  await vi.waitFor(() => expect(seen).toHaveBeenLastCalledWith(200, true, 'Acme Flow', 'Acme', 'Flow', undefined))
  change({ smoothedSpeed: 4.8, hasPower: true })
  expect({ power: device.power, isConnected: device.isConnected }).toEqual({ power: 0, isConnected: false })
  change({ smoothedSpeed: null })
  expect(device.power).toBe(null)
  stop()
})
