// Measures how long a window takes to load database rows for a screen that shows them all, and to release them, and how these times grow
// with the number of rows.
import { autorun } from 'mobx'
import { MessageBus } from '../src/core/bus/message-bus'
import { EntityChangeManager } from '../src/db/changes'
import { type WorkoutRecordRow, workoutRecord } from '../src/db/tables/rides'
import { createTestDatabase, sampleRow } from '../src/db/test-database'
import { WorkoutRecordService } from '../src/domain/rides/workout-record-service'
import { AppDbContext } from '../src/planning/context'

/**
 * Twice the rows should take about twice the time. If the time grew with the square of their
 * number, the ratio would be near 4, so 3 separates the two cases.
 */
const MOST = 3
const FEW = 10_000
const MANY = 20_000

const connection = await createTestDatabase()
const row = sampleRow(connection, workoutRecord) as WorkoutRecordRow

async function timeFor(count: number) {
  const changes = new EntityChangeManager(new MessageBus(), console.error)
  const db = new AppDbContext(connection, { current: { id: 7, locale: null } }, changes)
  db.setIsManagedByScopedContainer()
  // The ids are the same in each run. That works with the shared database because each run deletes
  // its rows again.
  const ids = Array.from({ length: count }, (_, at) => `ride ${at}`)
  await db.workoutRecords.saveBatch(ids.map((id) => ({ ...row, id })))
  const rides = new WorkoutRecordService(db)
  let shown = 0
  // Stands for the screen: it observes the list and runs again when the length changes, so `shown`
  // follows both loading and deleting.
  const hide = autorun(() => (shown = rides.entityList.length))
  const start = performance.now()
  await rides.load()
  if (shown !== count) throw new Error(`${shown} of ${count} rides were loaded`)
  await rides.deleteByIdBatch(ids)
  const time = performance.now() - start
  if (shown !== 0) throw new Error(`${shown} rides are left`)
  hide()
  db.dispose()
  return time
}

// Warms up the code and the database, and its time isn't counted.
await timeFor(FEW)
const times: { few: number; many: number }[] = []
// Few and many take turns, so that a slow spell of the computer affects both.
for (let run = 0; run < 5; run++) times.push({ few: await timeFor(FEW), many: await timeFor(MANY) })
const median = (of: 'few' | 'many') => times.map((time) => time[of]).sort((a, b) => a - b)[2]!
const ratio = median('many') / median('few')
console.log(`${FEW} rides take ${median('few').toFixed(0)} ms, ${MANY} take ${median('many').toFixed(0)} ms`)
console.log(`${MANY} / ${FEW} = ${ratio.toFixed(2)} (at most ${MOST})`)
if (ratio > MOST) process.exitCode = 1
