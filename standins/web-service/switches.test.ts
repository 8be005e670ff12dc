import { expect, test } from 'vitest'
import { serviceForTests } from './test-client'

const { ask } = serviceForTests()

/** Runs `work` while a fault of the service is simulated. A request switches the fault on and off, as a developer would do with curl. */
async function during<T>(change: object, work: () => Promise<T>): Promise<T> {
  expect((await ask('PUT standin/switches', change)).status).toBe(200)
  try {
    return await work()
  } finally {
    await ask('PUT standin/switches', Object.fromEntries(Object.keys(change).map((name) => [name, null])))
  }
}

test('`delay` delays each answer', () =>
  during({ delay: 150 }, async () => {
    const start = performance.now()
    await ask('GET v1/ping')
    expect(performance.now() - start).toBeGreaterThan(140)
  }))

test('`offline` drops connections until it is switched off', async () => {
  await during({ offline: true }, () => expect(ask('GET v1/ping')).rejects.toThrow())
  expect((await ask('GET v1/ping')).status).toBe(204)
})

test('`fail` answers the next requests of a path with an error status', () =>
  during({ fail: { status: 503, path: 'v4/members', times: 2 } }, async () => {
    const statuses = []
    for (const path of ['v1/ping', 'v4/members', 'v4/members/date', 'v4/members']) statuses.push((await ask(`GET ${path}`)).status)
    expect(statuses).toEqual([204, 503, 503, 200])
  }))

test('`stopped` answers with the page of a host that is switched off', () =>
  during({ stopped: true }, async () => {
    expect(await ask('GET v4/members')).toMatchObject({
      status: 403,
      body: expect.stringContaining('Error 403 - This web app is stopped.'),
    })
  }))

test("`clock` sets the service's clock ahead", () =>
  during({ clock: 3600 }, async () => {
    const { headers, body } = await ask('GET v4/members/date')
    for (const time of [headers.get('date')!, body]) expect((Date.parse(time) - Date.now()) / 3_600_000).toBeCloseTo(1, 2)
  }))

test('`batchSize` tells clients how many ids a batch may have', () =>
  during({ batchSize: 20 }, async () => expect((await ask('GET v1/trainers')).headers.get('GlimmerFenn-BatchSize')).toBe('20')))

test('`half` omits every second row of a batch', () =>
  during({ half: true }, async () => {
    expect((await ask('GET v1/trainers?ids=1,2,3,4,5')).body.map(({ id }: { id: number }) => id)).toEqual([1, 3, 5])
  }))

test('`refuse` refuses requests for a single row', () =>
  during({ refuse: 'aiWCE' }, async () => {
    const statuses = [
      await ask('GET v1/membersettings?ids=needsAdaptation,aiWCE'),
      await ask('PUT v1/membersettings', { id: 'aiWCE', value: 1 }),
      await ask('PUT v1/membersettings', { id: 'needsAdaptation', value: 1 }),
    ]
    expect(statuses.map(({ status }) => status)).toEqual([400, 400, 200])
  }))

test('an unknown switch is refused with a list of all switches', async () => {
  expect(await ask('PUT standin/switches', { dealy: 5 })).toMatchObject({
    status: 400,
    body: { message: expect.stringMatching(/"dealy".*delay/) },
  })
})
