/*
 * Checks which setting keys count as synchronised, and that no key occurs twice.
 */
import { expect, test } from 'vitest'
import { DeviceSettingKey, isSyncedSettingKey, MemberSettingKey, settingKeys, syncedSettingKeys } from './setting-keys'

test('Only keys of synchronised settings are sent to the web service, and they are case-sensitive', () => {
  // 'toString' would slip through a lookup that also finds inherited object properties.
  const keys = ['aiWCE', 'ShowHeartRateInPlayer', 'showheartrateinplayer', 'Motivation-1', DeviceSettingKey.AudioInputId, 'toString']
  expect(keys.filter(isSyncedSettingKey)).toEqual(['aiWCE', 'ShowHeartRateInPlayer'])
  expect(syncedSettingKeys().slice(0, 2)).toEqual([MemberSettingKey.AiFtpDelay, MemberSettingKey.AiSimulationOnboardingIndex])
})

test('No two settings have the same key', () => {
  const keys = Object.values(settingKeys)
  // A set drops duplicates, so one shared key would make it smaller.
  expect(new Set(keys).size).toBe(Object.keys(MemberSettingKey).length + Object.keys(DeviceSettingKey).length)
})
