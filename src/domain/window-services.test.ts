import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { fill, newContainer, ready, token } from '../core/services'
import { EntityChangeManager } from '../db/changes'
import { ISyncService } from '../members/sync-requests'
import { WorkoutRecordRepository } from './rides/workout-record-repository'
import { WorkoutRecordService } from './rides/workout-record-service'
import { openTestContext } from './test-context'
import { domainOfMember } from './window-services'

test('a ride finds the planned activity that it has completed, the first of several', async () => {
  const { bus, changes, credentials } = await openTestContext()
  const entityList = observable.array([
    { id: 'open', workoutRecordId: null },
    { id: 'monday', workoutRecordId: 'ride' },
    { id: 'copy', workoutRecordId: 'ride' },
  ])
  const container = fill(newContainer(), domainOfMember, [
    ready(bus, MessageBus),
    ready(changes, EntityChangeManager),
    ready(credentials, token<object>('ICredentialService')),
    ready({} as any, ISyncService),
    ready({ entityName: 'WorkoutRecord', find: async (id: string) => ({ id }) } as any, WorkoutRecordRepository),
    ready({ entityList }, token<object>('PlannedActivityService')),
  ])
  const rides = container.get(WorkoutRecordService)
  const [ride, unplanned] = [await rides.get('ride'), await rides.get('other')]
  expect([ride?.matchedActivity?.id, unplanned?.matchedActivity]).toEqual(['monday', null])
  runInAction(() => entityList.splice(1, 1))
  expect(ride?.matchedActivity?.id).toBe('copy')
})
