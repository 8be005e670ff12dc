import { DateTime } from 'luxon'
import { expect, test, vi } from 'vitest'
import { TestClock } from '../../core/clock'
import type { WorkoutTranslationRow } from '../../db/tables/workouts'
import { workoutRow } from '../../domain/workouts/test-workouts'
import { Locale } from '../../enums/member'
import { WorkoutTranslatedTexts } from './translated-texts'

const translation = (textData: string | null): WorkoutTranslationRow => ({
  id: 7,
  locale: Locale.German,
  description: '',
  alternateDescription: null,
  goals: null,
  textData,
  updated: DateTime.utc(2026),
})
const hello = '[{"text":"Hallo"}]'

function open({ locale = Locale.German, stored, hasText = true }: { locale?: Locale; stored?: WorkoutTranslationRow; hasText?: boolean }) {
  const rows = stored ? [stored] : []
  const requests: string[] = []
  let answer!: (records: object[] | Promise<never>) => void
  const answered = new Promise<object[]>((resolve) => (answer = resolve))
  const http = {
    async get(path: string) {
      requests.push(path)
      return { data: await answered, headers: {} }
    },
  }
  const translations = { all: async () => rows, save: async (row: any) => void rows.push(row) }
  const workouts = { find: async () => workoutRow(7, { hasText }) }
  const clock = new TestClock()
  const log = { logWithoutIndexing() {} }
  const texts = new WorkoutTranslatedTexts(http as any, { current: { locale } } as any, workouts, translations as any, log, clock)
  return { texts, rows, requests, answer, clock }
}

test.each([
  ['English', { locale: Locale.English, stored: translation(hello) }, undefined],
  ['stored', { stored: translation(hello) }, [{ text: 'Hallo' }]],
  ['stored, but no list', { stored: translation('{}') }, undefined],
  ['stored, but cut off', { stored: translation(hello.slice(2)) }, undefined],
  ['none to fetch', { hasText: false }, undefined],
])('no request is sent: %s', async (_, options, expected) => {
  const { texts, requests } = open(options)
  expect({ translatedTextData: await texts.getTranslatedTextData(7), requests }).toEqual({ translatedTextData: expected, requests: [] })
})

test('texts are fetched and stored; a ride waits 5 s for them, and later ones are used for the next ride', async () => {
  const { texts, rows, requests, answer, clock } = open({})
  const wanted = texts.getTranslatedTextData(7)
  await vi.waitFor(() => expect(requests).toEqual(['v4/workouts/de?ids=7']))
  clock.pass(5000)
  expect(await wanted).toBeUndefined()
  answer([{ id: 7, description: 'Bergauf', textData: hello, updated: '2026-01-01T00:00:00Z' }])
  await vi.waitFor(() => expect(rows).toEqual([{ ...translation(hello), description: 'Bergauf' }]))
  expect(await texts.getTranslatedTextData(7)).toEqual([{ text: 'Hallo' }])

  const other = open({})
  other.answer([{ id: 7, textData: hello, updated: '2026-01-01T00:00:00Z' }])
  expect(await other.texts.getTranslatedTextData(7)).toEqual([{ text: 'Hallo' }])
  const offline = open({})
  offline.answer(Promise.reject(new Error('offline')))
  expect(await offline.texts.getTranslatedTextData(7)).toBeUndefined()
})
