/*
 * Checks how a new or a resumed ride is prepared: which course, FTP and id it gets, and on what
 * grounds resuming is refused. The stores are small in-memory functions, and the in-use marks go
 * to a list that shows whether a claimed ride is released after a refusal. The resume tests start
 * from one stored ride and override some of its fields.
 */
import { expect, test } from 'vitest'
import { FtpTestWorkouts } from '../../domain/ftp'
import { parseRideData } from '../../domain/rides/file/ride-file'
import { workoutRow } from '../../domain/workouts/test-workouts'
import { newRideRecord } from '../ride-record'
import { RidePreparation } from './ride-preparation'

/**
 * The course points are in minutes, so the end at 60 gives the last tick of 3600 expected below.
 * The English text differs from the translated one, which shows which of them the course uses.
 */
const text = ['[COURSE DATA]', '0\t50', '60\t90', '[END COURSE DATA]', '[COURSE TEXT]', '10\tHello', '[END COURSE TEXT]'].join('\r\n')
/**
 * The two FTP values differ so that a test can tell them apart: a resumed course is based on 200,
 * while the ride's `ftp` stays 250.
 */
const ride = newRideRecord({ ...({ id: 'ride' } as any), memberId: 7, workoutId: 1, ftp: 250, originalFtp: 200 })

/**
 * `null` means that no such ride is stored; an object replaces fields of the stored ride, and `{}`
 * leaves it as it is.
 */
function preparation(changes: object | null = {}) {
  const marks: string[] = []
  const workouts = {
    find: async (id: number) => (id === 9 ? null : workoutRow(id, { name: 'Hills' })),
    readData: async () => text,
  }
  const rides = {
    findRow: async () => changes && { ...ride, ...changes },
    markInUse: async (id: string) => void marks.push(`${id} in use`),
    markNotInUse: async (id: string) => void marks.push(`${id} not in use`),
  }
  const files = { readData: async () => parseRideData('0\t0\t50\n0\t3600\t90\n') }
  const texts = { getTranslatedTextData: async () => [{ text: 'Hallo' }] }
  return { marks, prepare: new RidePreparation({}, workouts, rides, files, { memberId: 7 }, texts) }
}

test('a new ride has its workout’s course, based on the rider’s FTP and with texts in the rider’s language', async () => {
  const { prepare } = preparation()
  const { course, workout, guid, ...others } = await prepare.newRide({
    workoutId: 1,
    basedOnFtp: 220,
    plannedActivityIdToAssociate: 'planned',
  })
  expect({ lastTick: course.lastTick, basedOnFtp: course.basedOnFtp, text: course.workoutTexts[0]?.text }).toEqual({
    lastTick: 3600,
    basedOnFtp: 220,
    text: 'Hallo',
  })
  expect(workout).toEqual({ workoutId: 1, name: 'Hills', ftpMultiplier: 0, isRampTest: false, isTest: false })
  // The id differs from run to run, so only its form is checked: 36 characters, each a lower-case
  // hex digit or a hyphen.
  expect(guid).toMatch(/^[\da-f-]{36}$/)
  expect(others).toMatchObject({ plannedActivityIdToAssociate: 'planned', previouslyRecordedData: null, ftp: null })
  await expect(prepare.newRide({ workoutId: 9, basedOnFtp: 220 })).rejects.toThrow('Workout is not in the database. WorkoutID 9')
})

test('a resumed ride is marked as in use and keeps its original FTP', async () => {
  const { prepare, marks } = preparation()
  // Asked for in upper case, yet both the mark and the returned guid must be `ride`, as in the
  // stored row.
  const { course, ftp, guid } = await prepare.resumedRide('RIDE')
  expect({ basedOnFtp: course.basedOnFtp, ftp, guid, marks }).toEqual({ basedOnFtp: 200, ftp: 250, guid: 'ride', marks: ['ride in use'] })
})

test.each([
  ['missing', null],
  ['no-workout-id', { workoutId: null }],
  ['outside-ride', { isOutside: true }],
  ['different-member', { memberId: 8 }],
  ['deleted', { isDeleted: true }],
  ['ramp-test', { workoutId: FtpTestWorkouts.RampTest }],
])("a ride that can't be resumed throws the reason (%s) and is released again", async (reason, changes) => {
  const { prepare, marks } = preparation(changes)
  await expect(prepare.resumedRide('ride')).rejects.toMatchObject({ name: 'RideNotResumableError', reason })
  // A missing ride also gets the in-use mark, but no release is expected for it. For the other
  // reasons the release must follow the claim.
  expect(marks).toEqual(changes ? ['ride in use', 'ride not in use'] : ['ride in use'])
})
