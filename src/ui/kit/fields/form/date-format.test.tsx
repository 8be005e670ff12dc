import { DateTime, IANAZone } from 'luxon'
import { expect, test } from 'vitest'
import { Locale } from '../../../../enums/member'
import { dateFormat, dateLocale } from './date-format'

test.each([
  [Locale.English, 'America/Denver', 'MM/DD/YYYY', '02/01/2026'],
  [Locale.English, 'America/Indiana/Indianapolis', 'MM/DD/YYYY', '02/01/2026'],
  [Locale.English, 'Europe/Berlin', 'DD/MM/YYYY', '01/02/2026'],
  [Locale.English, 'UTC', 'DD/MM/YYYY', '01/02/2026'],
  [Locale.German, 'America/Denver', 'DD.MM.YYYY', '01.02.2026'],
  [Locale.Korean, 'Asia/Seoul', 'YYYY.MM.DD.', '2026.02.01.'],
  [Locale.Japanese, 'Asia/Tokyo', 'YYYY/MM/DD', '2026/02/01'],
])('In %s and %s dates are written %s', (locale, zone, placeholder, text) => {
  const format = dateFormat(dateLocale(locale, IANAZone.create(zone)))
  const date = DateTime.utc(2026, 2, 1)
  const short = text.replaceAll('0', '').replace('226', '2026')
  const read = [text, short].map((typed) => DateTime.fromFormat(typed, format.typed, { zone: 'utc' }).toISODate())
  expect({ placeholder: format.placeholder, date: date.toFormat(format.shown), read }).toEqual({
    placeholder,
    date: text,
    read: ['2026-02-01', '2026-02-01'],
  })
})
