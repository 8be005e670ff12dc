import Database from 'better-sqlite3'
import { DateTime } from 'luxon'
import { expect, test } from 'vitest'
import { and, columnsOf, or, type Where } from './conditions'
import type { StoredRow } from './model'
import { QueryBuilder } from './query-builder'
import { boolean, moment, number, type Row, table, text } from './shapes'

const device = table('Device', {
  id: number.key,
  name: text.orNull.in('advertisingData'),
  isAnt: boolean,
  seen: moment.orNull,
  rank: number.orNull,
})
type Device = Row<typeof device>

const day = (n: number) => DateTime.utc(2024, 1, n)
const devices: Device[] = [
  { id: 1, name: '  Hill ', isAnt: true, seen: day(1), rank: 2 },
  { id: 2, name: null, isAnt: false, seen: null, rank: null },
  { id: 3, name: 'ÉTÉ hill climber', isAnt: false, seen: day(8), rank: 10 },
  { id: 4, name: '', isAnt: true, seen: day(9), rank: -1.5 },
]

const db = new Database(':memory:')
db.exec('CREATE TABLE Device (id INTEGER PRIMARY KEY, advertisingData TEXT, isAnt INTEGER, seen BIGINT, rank REAL)')
for (const row of devices) {
  const { sql, values } = new QueryBuilder(device).buildSaveQuery(row)
  db.prepare(sql).run(values)
}

const rows = db.prepare('SELECT * FROM Device').raw().all() as StoredRow[]

test.each<[name: string, where: Where<Device>, ids: number[]]>([
  ['a flag', (d) => d.isAnt.is(false), [2, 3]],
  ['null', (d) => d.name.is(null), [2]],
  ['anything but null', (d) => d.seen.isNot(null), [1, 3, 4]],
  ['null is no other value either', (d) => d.rank.isNot(2), [3, 4]],
  ['a range of days', (d) => and(d.seen.atLeast(day(1)), d.seen.atMost(day(8))), [1, 3]],
  ['numbers, not their texts', (d) => d.rank.above(2), [3]],
  ['below', (d) => d.rank.below(2), [4]],
  ['a list', (d) => d.id.oneOf([4, 1, 99]), [1, 4]],
  ['days in a list', (d) => d.seen.oneOf([day(9), day(10)]), [4]],
  ['no list takes null', (d) => d.name.noneOf(['']), [1, 3]],
  ['an empty list', (d) => d.id.oneOf([]), []],
  ['outside an empty list', (d) => d.id.noneOf([]), [1, 2, 3, 4]],
  ['null is outside an empty list, too', (d) => d.name.noneOf([]), [1, 2, 3, 4]],
  ['40,000 ids', (d) => d.id.oneOf(Array.from({ length: 40_000 }, (_, i) => i + 3)), [3, 4]],
  ['a text without its blanks and capitals', (d) => d.name.lower().trim().is('hill'), [1]],
  ['capitals that SQLite does not know', (d) => d.name.lower().contains('été'), []],
  ['part of a text', (d) => d.name.contains('hill'), [3]],
  ['a text that holds it', (d) => and(d.name.isNot(''), d.name.trim().isPartOf('Uphill and Hill')), [1]],
  ['and before or', (d) => and(d.isAnt.is(false), or(d.name.is(null), d.rank.is(2))), [2]],
])('The condition "%s" finds the same rows in the database and in memory', (_, where, ids) => {
  const { sql, values, test } = where(columnsOf(device))
  expect(rows.filter(test).map(([id]) => id)).toEqual(ids)
  expect(db.prepare(`SELECT e1.id FROM Device e1 WHERE ${sql} ORDER BY id`).pluck().all(values)).toEqual(ids)
})
