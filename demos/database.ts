// Uses one database in several processes at the same time, and checks what they read. Exits with code 1 when a result is wrong.
import { deepStrictEqual, ok } from 'node:assert'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { isDeepStrictEqual } from 'node:util'
import type { DateTime as LuxonDateTime } from 'luxon'
import { MainMessageBus } from '../src/core/bus/main-message-bus'
import { dataDirectory } from '../src/core/files/data-directory'
import { archiveName, databaseName, unpackArchive } from '../src/db/archive'
import { EntityChangeManager } from '../src/db/changes'
import { NodeDbConnection } from '../src/db/node-connection'
import type { DbSet } from '../src/db/sets'
import { sampleRow } from '../src/db/test-database'
import { Locale } from '../src/enums/member'
import { TransactionDocumentRegistry } from '../src/main/lease/transaction-document-registry'
import { mainLease, TransactionLockQueue } from '../src/main/lease/transaction-lock-queue'
import { WindowHandlers } from '../src/main/window-channels'
import { AppDbContext } from '../src/planning/context'
import { app } from '../src/platform/main/app'
import { ipc } from '../src/platform/main/ipc'
import { protection } from '../src/platform/main/protection'
import { focusedWindow, type Window, windows } from '../src/platform/main/window'
import { inScratch, openWindow, runIn } from './shared/scratch'

// Global variables of a window's page, for the functions of this file that run there.
declare const db: AppDbContext
declare const signIn: (id: number, locale?: Locale) => void
declare const DateTime: typeof LuxonDateTime
/**
 * Exists in a page only after `openListsFollow` has put it there, so the checks that call it must
 * come later and use the same window.
 */
declare const shownNames: () => string[]

const ana = 7
const ben = 8

// The checks run in a fixed order, as they hand on windows and state: the first one opens the
// lists that the second reads, and later ones close or kill windows.
await inScratch(async () => {
  const folder = dataDirectory(app.userData)
  await unpackArchive(fileURLToPath(new URL(`../${archiveName}`, import.meta.url)), folder)
  // The windows' registry and this process's own connection share this one queue, so that writers
  // in all processes wait for each other.
  const leases = new TransactionLockQueue()
  const shell = { app, windows, focusedWindow, protection }
  new WindowHandlers(ipc, shell, new TransactionDocumentRegistry(leases), async () => {}).init()
  const bus = new MainMessageBus(ipc)
  const connection = new NodeDbConnection(() => join(folder, databaseName), mainLease(leases))
  const main = new AppDbContext(
    connection,
    { current: { id: ana, locale: null } },
    new EntityChangeManager(bus, console.error),
    {} as never,
    { selectedLanguage: Locale.English },
  )

  const open = async (screen = true) => {
    const window = await openWindow('database', screen, 'db')
    bus.attach(window)
    // The function runs in the window's page, where the constants of this file don't exist, so
    // `ana` has to be passed as an argument.
    await runIn(window, (id) => signIn(id), ana)
    return window
  }
  const [first, second, worker] = await Promise.all([open(), open(), open(false)])
  await openListsFollow([first, second], worker)
  await languageChangesNames(first, worker)
  await membersHaveTheirOwnFavourites(first, second)
  // This check closes the second window and returns its replacement, which the remaining checks
  // must use. The first window is killed in the check after it.
  const restarted = await settingOutlivesFailingBatch(second, open)
  await killedWindowLeavesNothing(first, restarted)
  await everyTableKeepsItsRow(main, connection)
  await batchIsFaster(restarted, main, connection)
  await connection.close()
})

async function openListsFollow(screens: Window[], worker: Window) {
  for (const screen of screens) {
    await runIn(screen, async () => {
      const list = await db.workoutProfiles.toObservableArray()
      // Keeps the open list in the page and reads it afresh on each call. No new query is made, so
      // a changed result means that the list itself was updated.
      Object.assign(globalThis, { shownNames: () => list.get().map((row) => row.name) })
    })
  }
  const before = await runIn(screens[0]!, () => shownNames())
  const bothShow = (names: string[]) => Promise.all(screens.map((screen) => untilShown(screen, names)))
  await runIn(worker, () => db.workoutProfiles.save({ id: 99, name: 'Holiday', updated: DateTime.now() }))
  await bothShow([...before, 'Holiday'])
  await runIn(worker, () => db.workoutProfiles.deleteById(99))
  await bothShow(before)
  console.log('A row that the worker saved came into the open lists of both windows, and left them when it was deleted')
}

async function languageChangesNames(screen: Window, worker: Window) {
  const english = await runIn(screen, () => shownNames())
  const german = english.map((name) => `${name} auf Deutsch`)
  await runIn(
    worker,
    async (locale, names) => {
      const profiles = await db.workoutProfiles.toArrayAsync()
      // Translations are paired with profiles by position, so this needs the query to return the
      // rows in the order in which the open list shows them.
      await db.workoutProfileTranslations.saveBatch(profiles.map(({ id }, i) => ({ id, locale, name: names[i]!, updated: DateTime.now() })))
    },
    Locale.German,
    german,
  )
  // German comes first, so that the second step proves that the names also change back. The list
  // stays open throughout.
  for (const [locale, names] of [
    [Locale.German, german],
    [Locale.English, english],
  ] as const) {
    await runIn(screen, (id, locale) => signIn(id, locale), ana, locale)
    await untilShown(screen, names)
    console.log(`In ${locale} the open list begins with "${names[0]}"`)
  }
}

async function membersHaveTheirOwnFavourites(anas: Window, bens: Window) {
  // `nth` is how many workouts to skip in the order of their ids: Ana marks the first and Ben the
  // second. The second window stays signed in as Ben afterwards.
  const mark = async (member: number, nth: number) => {
    signIn(member)
    const [workout] = await db.workouts.orderBy('id').skip(nth).take(1).toArrayAsync()
    await db.workoutFavorites.upsert({ id: workout!.id, value: true, isSynchronized: false, updated: DateTime.now() })
  }
  // Returns the position of the first marked workout and the number of marks. If Ben also saw
  // Ana's mark, he would get position 0 and 2 marks instead of 1 and 1.
  const look = async () => {
    const workouts = await db.workouts.include('favorite').orderBy('id').toArrayAsync()
    return {
      workouts: workouts.length,
      marked: workouts.findIndex((row) => row.favorite),
      marks: workouts.filter((row) => row.favorite).length,
    }
  }
  await runIn(anas, mark, ana, 0)
  await runIn(bens, mark, ben, 1)
  const hers = await runIn(anas, look)
  const his = await runIn(bens, look)
  console.log(`Two members each see all ${hers.workouts} workouts, and only their own favourite`)
  deepStrictEqual(
    [hers, his],
    [0, 1].map((marked) => ({ workouts: hers.workouts, marked, marks: 1 })),
  )
}

async function settingOutlivesFailingBatch(screen: Window, open: () => Promise<Window>) {
  const seen = await runIn(
    screen,
    async (member) => {
      // The previous check left this window signed in as Ben.
      signIn(member)
      let saving: Promise<boolean> | undefined
      const batch = db.connection.transaction(async (transaction) => {
        await db.trainers.repository.on(transaction).upsert({ id: 9999, name: 'Lost' })
        // Goes through `db` and not through `transaction`, so it isn't part of the batch although
        // it starts while the batch is open. Its promise is kept outside and awaited only after
        // the batch has failed.
        saving = db.memberSettings.save({
          id: 'a setting',
          value: 'kept',
          memberId: member,
          isSynchronized: false,
          updated: DateTime.now(),
        })
        throw new Error('the batch fails')
      })
      return { batch: await batch.catch((error) => error.message), isSaved: await saving }
    },
    ana,
  )
  await screen.close()
  const restarted = await open()
  // Reads in a newly opened window, so the values can't come from the memory of the page that
  // wrote them.
  const left = await runIn(restarted, async () => [
    (await db.memberSettings.get('a setting'))?.value,
    (await db.trainers.get(9999))?.name ?? null,
  ])
  console.log(`While ${seen.batch}, a setting is saved; after a restart it is "${left[0]}" and nothing of the batch is there`)
  deepStrictEqual([seen.isSaved, left], [true, ['kept', null]])
  return restarted
}

async function killedWindowLeavesNothing(killed: Window, next: Window) {
  // Resolves as soon as the row is written, while the transaction is still open. With `ends` false
  // the callback never finishes, so the transaction stays open until its window dies.
  const save = (window: Window, id: number, ends: boolean) =>
    runIn(
      window,
      (id, ends) =>
        new Promise((written) => {
          void db.connection.transaction(async (transaction) => {
            await db.trainers.repository.on(transaction).upsert({ id, name: 'Trainer' })
            written('written')
            if (!ends) await new Promise(() => {})
          })
        }),
      id,
      ends,
    )
  await save(killed, 9001, false)
  // Not awaited yet: the second writer must still be waiting after 300 ms, otherwise it wrote in
  // the middle of the other's transaction.
  const waiting = save(next, 9002, true)
  ok((await Promise.race([waiting, delay(300, 'waits')])) === 'waits')
  const start = performance.now()
  killed.document!.kill()
  await waiting
  const waited = Math.round(performance.now() - start)
  // The range covers both rows of this check and also the trainer 9999 of the failed batch, so a
  // leftover of either would show.
  const rows = await runIn(next, async () => (await db.trainers.where((row) => row.id.atLeast(9001)).toArrayAsync()).map(({ id }) => id))
  console.log(`A window killed in mid-transaction left no row, and the next writer went on ${waited} ms later`)
  deepStrictEqual(rows, [9002])
}

async function everyTableKeepsItsRow(main: AppDbContext, connection: NodeDbConnection) {
  // Picks the sets out of the context's properties by their `table`, so a newly added set is
  // checked without a change here.
  const sets: DbSet[] = Object.values(main).filter((set) => set?.table && set !== main.workoutLevels)
  for (const set of sets) {
    const row = sampleRow(connection, set.table)
    // Saves a copy, so that `row` stays as the expected value even if saving sets a property of
    // its argument.
    await set.save({ ...row })
    deepStrictEqual((await set.get(row.id))?.row, row)
    await set.deleteById(row.id)
  }
  console.log(`A row went through the set of each of ${sets.length} tables and came back equal`)
}

async function batchIsFaster(screen: Window, main: AppDbContext, connection: NodeDbConnection) {
  // The check of the tables deleted its sample ride again, so the page needs a new one to copy.
  await main.workoutRecords.save(sampleRow(connection, main.workoutRecords.table) as never)
  const times = await runIn(screen, async () => {
    const [ride] = await db.workoutRecords.toArrayAsync()
    // The kind is part of the id, such as `single 0` and `batch 0`, so the batch adds new rows too
    // instead of overwriting those saved one by one.
    const rides = (kind: string) => Array.from({ length: 1000 }, (_, i) => ({ ...ride!.row, id: `${kind} ${i}` }))
    const time = async (work: () => Promise<unknown>) => {
      const start = performance.now()
      await work()
      return Math.round(performance.now() - start)
    }
    const single = await time(async () => {
      for (const ride of rides('single')) await db.workoutRecords.save(ride)
    })
    return { single, batch: await time(() => db.workoutRecords.saveBatch(rides('batch'))) }
  })
  console.log(`From a page, 1,000 rides take ${times.single} ms one by one and ${times.batch} ms as a batch`)
  // With 900 ms one by one, the batch may take at most 300 ms.
  ok(times.batch <= times.single / 3)
}

async function untilShown(screen: Window, names: readonly string[]) {
  let shown: string[] = []
  // Asks every 20 ms for up to 5 seconds, as changes reach an open list with a delay. After that
  // the last names seen are compared once more, so that a failure shows how they differ.
  for (const end = Date.now() + 5000; Date.now() < end; await delay(20)) {
    shown = await runIn(screen, () => shownNames())
    if (isDeepStrictEqual(shown, names)) return
  }
  deepStrictEqual(shown, names)
}
