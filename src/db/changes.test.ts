import { expect, test, vi } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { EntityChangeManager } from './changes'

test('Listeners of a table are called with the ids of its rows, even if another listener fails', async () => {
  const reportError = vi.fn()
  const bus = new MessageBus()
  const changes = new EntityChangeManager(bus, reportError)
  const heard: unknown[] = []
  const listener = (ids: unknown) => heard.push(ids)
  changes.addEntitiesSavedListener('Ride', () => Promise.reject(new Error('no room')))
  const remove = changes.addEntitiesSavedListener('Ride', listener)
  changes.addEntitiesSavedListener('Ride', listener)
  changes.addEntitiesDeletedListener('Ride', (ids) => heard.push(['deleted', ids]))

  await changes.publishEntitiesSaved('Ride', [{ id: 7 }, { id: 9 }], 'me')
  remove()
  await changes.publishEntitiesSaved('Ride', [{ id: 8 }])
  await changes.publishEntitiesSaved('Workout', [{ id: 1 }])
  await changes.publishEntitiesSaved('Ride', [])
  await changes.publishEntitiesDeleted('Ride', ['a'])
  expect(heard).toEqual([[7, 9], [7, 9], [8], ['deleted', ['a']]])
  expect(reportError).toHaveBeenCalledWith(new Error('no room'), { entityName: 'Ride', event: 'saved' })

  bus.subscribe('entity-saved', () => {
    throw new Error('elsewhere')
  })
  await changes.publishEntitiesSaved('Ride', [{ id: 1 }])
  expect(reportError).toHaveBeenLastCalledWith(new Error('elsewhere'), { entityName: 'Ride', event: 'saved' })
})
