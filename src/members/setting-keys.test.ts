import { expect, test } from 'vitest'
import { DeviceSettingKey, isSyncedSettingKey, MemberSettingKey, settingKeys, syncedSettingKeys } from './setting-keys'

test('Only the keys of the member travel to the web service, letter by letter', () => {
  const keys = ['aiWCE', 'ShowHeartRateInPlayer', 'showheartrateinplayer', 'Motivation-1', DeviceSettingKey.AudioInputId, 'toString']
  expect(keys.filter(isSyncedSettingKey)).toEqual(['aiWCE', 'ShowHeartRateInPlayer'])
  expect(syncedSettingKeys().slice(0, 2)).toEqual([MemberSettingKey.AiFtpDelay, MemberSettingKey.AiSimulationOnboardingIndex])
})

test('No two settings share a key', () => {
  const keys = Object.values(settingKeys)
  expect(new Set(keys).size).toBe(Object.keys(MemberSettingKey).length + Object.keys(DeviceSettingKey).length)
})
