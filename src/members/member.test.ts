import { DateTime } from 'luxon'
import { expect, test } from 'vitest'
import type { MemberRow } from '../db/tables/member'
import { Locale, MemberRole } from '../enums/member'
import { ExternalService } from '../enums/services'
import { Member, MemberRoles } from './member'
import { memberFromDocument, memberToDocument } from './member-document'

const early = DateTime.utc(2024, 1, 1)
const late = DateTime.utc(2024, 1, 2)
const rider = (row: Partial<MemberRow>) => new Member({ roles: [], connectedProviders: [], locale: null, ...row } as MemberRow)

test("A member's language, age, push providers and W/kg time are derived from the profile", () => {
  const bornYearsAgo = (years: number) => DateTime.utc().minus({ years }).plus({ days: 1 })
  expect([null, Locale.German, 'xx', undefined].map((locale) => rider({ locale: locale as Locale }).locale)).toEqual([
    null,
    'de',
    'en-US',
    'en-US',
  ])
  const moved = rider({ locale: Locale.German })
  moved.assign({ locale: 'sv-SE' as Locale })
  expect(moved.locale).toBe('en-US')
  expect(
    [
      { ftpUpdated: null, weightUpdated: null },
      { ftpUpdated: early, weightUpdated: null },
      { ftpUpdated: late, weightUpdated: early },
      { ftpUpdated: early, weightUpdated: late },
    ].map((times) => rider(times).ftpPerKgUpdated),
  ).toEqual([null, early, late, late])
  expect(
    [
      { dobAssertion: late, dateOfBirth: bornYearsAgo(13) },
      { dobAssertion: late, dateOfBirth: bornYearsAgo(14) },
      { dobAssertion: null, dateOfBirth: bornYearsAgo(10) },
      { dobAssertion: late, dateOfBirth: null },
    ].map((birth) => rider(birth).canDoGroupWorkout),
  ).toEqual([false, true, true, true])
  expect(rider({ connectedProviders: ['Strava', 'Garmin', 'Nobody', 'Zwift'] }).connectedPushProviders).toEqual([
    ExternalService.Garmin,
    ExternalService.Zwift,
  ])
})

test('Roles are compared case-sensitively', () => {
  const roles = new MemberRoles(['Admin', 'Admin', 'skipinterval', 'InAppDevices'])
  expect(roles.isAdmin).toBe(true)
  expect(roles.any([MemberRole.SkipInterval, MemberRole.InAppDevices])).toBe(true)
  expect(roles.every([MemberRole.SkipInterval, MemberRole.InAppDevices])).toBe(false)
  expect({ any: roles.any([]), roles: roles.every([]) }).toEqual({ any: false, roles: true })
})

test("The web service's document can be converted to a row and back, except for the time that the service sets itself", () => {
  const document = JSON.parse(`{
    "Id": 7, "Updated": "2024-05-01T06:00:00.500Z", "AvatarUrl": "", "Email": "a@b.test", "FirstName": "Ana", "Ftp": 230,
    "FtpUpdated": null, "GenderId": null, "IsCadenceTriggeringPermitted": true, "IsMetric": true, "IsOnboardingComplete": true,
    "IsPrivate": false, "IsSoundMuted": false, "IsWorkoutTextSoundMuted": false, "IsWorkoutTextHidden": false, "WorkoutTextSize": 1,
    "LastName": "Fenn", "PowerSmoothingPeriod": 1, "TrainingTypeId": 0, "TrainerId": 0, "Username": "ana", "WeightKg": 61.5,
    "WeightUpdated": null, "WheelCircumference": 2096, "Roles": ["Admin"], "TimeZoneInfo": "Paris;60;", "TzdbIdentifier": "Europe/Paris",
    "DateOfBirth": null, "DobAssertion": null, "LastAppContact": "2024-05-01T06:00:00.000Z", "SignupDate": "2020-01-01T00:00:00.000Z",
    "Locale": "de", "ConnectedProviders": [], "HasCompletedRampTest": false, "HasPlannedTraining": true, "FtpSource": 3
  }`)
  const row = memberFromDocument({ ...document, Unknown: 1 })
  expect(row).toMatchObject({ updated: DateTime.fromISO(document.Updated, { zone: 'utc' }), timeZoneInfoSerializedString: 'Paris;60;' })
  expect(Object.entries(memberToDocument(row))).toEqual(Object.entries({ ...document, LastAppContact: null }))

  expect(() => memberFromDocument({ ...document, Id: undefined })).toThrow('without "Id"')
  expect(() => memberFromDocument({ ...document, Ftp: '230' })).toThrow('whose "Ftp" is no number')
  expect(() => memberFromDocument({ ...document, SignupDate: 'long ago' })).toThrow('whose "SignupDate" is no time')
})
