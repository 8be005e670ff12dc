import { expect, test } from 'vitest'
import type { HttpRequest } from '../../api/http/transport'
import { MessageBus } from '../../core/bus/message-bus'
import { config } from '../../core/config'
import { EntityChangeManager } from '../../db/changes'
import { createTestDatabase } from '../../db/test-database'
import { GlobalSettingRepository } from '../../members/global-settings'
import type { RouteLocation } from '../kit/window-frame/route-history'
import { AnalyticsService } from './analytics'

const received: { url: string; body: any }[] = []

const settings = new GlobalSettingRepository(await createTestDatabase(), new EntityChangeManager(new MessageBus(), console.error))
const at = (pathname: string): RouteLocation => ({ pathname, search: '', hash: '' })

function open(pathname: string, isProduction = true) {
  received.length = 0
  const build = {
    ...config,
    analyticsAddress: 'https://analytics.example',
    googleAnlyticsMeasurementId: 'G-1',
    googleAnlyticsWindowsApiKey: 'windows',
    googleAnlyticsMacApiKey: 'mac',
  }
  const history = { location: at(pathname), listen: () => () => {} }
  const send = async (_: string, { url, body }: HttpRequest) => {
    received.push({ url, body: JSON.parse(String(body)) })
    return { status: 204, statusText: '', headers: {}, body: '' }
  }
  return new AnalyticsService(settings, { isProduction, isWindows: false }, history, build, { send })
}

test('Screens and clicks are counted under one random id for the installation', async () => {
  const main = open('/welcome')
  await Promise.all([main.click('next'), main.click('back')])
  for (const path of ['/calendar', '/calendar', '/webview/calendar', '/workoutplayer/17']) main.screenChanged(at(path))
  await expect.poll(() => received.length).toBe(4)
  const counted = received.map(({ body }) => body.events[0])
  expect(counted).toEqual(
    expect.arrayContaining([
      { name: 'click', params: { element_name: 'next', page_title: 'welcome' } },
      { name: 'click', params: { element_name: 'back', page_title: 'welcome' } },
      { name: 'page_view', params: { page_title: 'calendar' } },
      { name: 'page_view', params: { page_title: 'workout_player' } },
    ]),
  )
  expect(new Set(received.map(({ url }) => url))).toEqual(
    new Set(['https://analytics.example/mp/collect?measurement_id=G-1&api_secret=mac']),
  )
  const [{ client_id }] = received.map(({ body }) => body)
  expect(await settings.find('ANALYTICS_CLIENT_ID')).toMatchObject({ value: client_id })

  await open('/webview/career').click('close')
  expect(received.map(({ body }) => body)).toEqual([
    { client_id, events: [{ name: 'click', params: { element_name: 'close', page_title: '' } }] },
  ])
})

test('Builds of other channels count nothing', async () => {
  await open('/calendar', false).pageView('devices')
  expect(received).toEqual([])
})
