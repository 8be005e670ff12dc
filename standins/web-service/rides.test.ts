import { once } from 'node:events'
import { afterAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { clientOf, serviceForTests } from './test-client'

const { running, ask } = serviceForTests()
const sockets: WebSocket[] = []
afterAll(() => {
  for (const socket of sockets) socket.terminate()
})

/** Receives the messages that the web service sends to applications. Returns a list that collects all except pings. */
async function listen(as = ask) {
  const { url, accessToken } = (await as('POST v1/signalr/negotiate')).body
  const socket = new WebSocket(`${url}?access_token=${accessToken}`)
  sockets.push(socket)
  const received: any[] = []
  socket.on('message', (data) =>
    received.push(
      ...String(data)
        .split('\u001e')
        .filter(Boolean)
        .map((text) => JSON.parse(text)),
    ),
  )
  await once(socket, 'open')
  socket.send('{"protocol":"json","version":1}\u001e')
  await once(socket, 'message')
  return received
}

const guid = '0000002a-1111-4111-8111-111111111111'
const upload = {
  Id: guid,
  ActiveDuration: '00:01:00:00.000',
  ActivityType: 1,
  DateTime: '2026-03-04T06:00:00.000Z',
  Data: null,
  Duration: '00:01:30:00.000',
  Ftp: 250,
  OriginalFtp: 250,
  NormalizedPower: 250,
  Intervals: [{ Description: 'Workout', StartTick: 0, EndTick: 2, AveragePower: 151, Tss: 1, TypeId: 0 }],
  MemberId: 5,
  OutsideInfo: null,
  Package: {
    WorkoutFilePoints: [{ T: 0, V: 188 }],
    ExtendIntervals: [{ Duration: 60, Start: 1 }],
    DataList: [
      {
        _ticks: 1,
        Cadence: 90,
        Distance: 0.01,
        HRate: 120,
        Kmh: 30,
        Watts: 151,
        TargetData: 150,
        Time: '2026-03-04T06:00:01.000Z',
        RrIntervals: [500],
      },
    ],
  },
  Tss: 150,
  Updated: '2026-03-04T08:00:00.000Z',
}
const asSent = { 'GlimmerFenn-JsonFormat': 'default' }

test('a ride is uploaded, processed, returned as a record and as an activity, edited and deleted', async () => {
  const received = await listen()
  const { body: answer } = await ask('PUT v4/workoutrecords', upload, asSent)
  expect(answer).toMatchObject({ Id: guid, Tss: 150 })
  const status = async () => (await ask(`GET v4/workoutrecords/${guid}/status`)).body.status
  expect(await status()).toBe(1)

  const point = { T: 1, C: 90, D: 0.01, H: 120, W: 151, S: 30, A: 150, Time: '2026-03-04T06:00:01.000Z', Rr: [500] }
  const [record] = (await ask(`GET v4/workoutrecords?i2=true&ids=${guid}`, undefined, asSent)).body
  const { Data } = record
  expect({ ...record, Data }).toMatchObject({
    Id: guid,
    Duration: '01:30:00.000',
    ActiveDuration: 3600,
    MemberId: 1001,
    OutsideInfo: null,
    Updated: answer.Updated,
  })
  expect(Data).toEqual({ WorkoutFilePoints: [{ T: 0, V: 188 }], ExtendIntervals: [{ Duration: 60, Start: 1 }], WorkoutDataPoints: [point] })
  expect((await ask(`GET v1/activities?ids=${guid}`)).body).toMatchObject([
    {
      id: guid,
      type: 1,
      duration: 5400,
      activeDuration: 3600,
      data: { workoutDataPoints: [{ t: 1, w: 151 }] },
      intervals: [{ startTick: 0 }],
    },
  ])

  await expect.poll(status).toBe(0)
  await expect.poll(() => received.filter(({ type }) => type === 1)).toHaveLength(2)
  expect(received.find(({ target }) => target === 'receive-localdev')).toEqual({
    type: 1,
    target: 'receive-localdev',
    arguments: [expect.objectContaining({ name: 'ActivityProcessingComplete', owner: '1001', params: { id: 42, guid, stage: 0 } })],
  })

  // At half the FTP, the same power gives four times the stress score.
  const { body: edited } = await ask('POST v4/workoutrecords', { id: guid, memberId: 1001, ftp: 125, notes: 'Hot' })
  expect(edited).toEqual({ updated: expect.any(String), tss: 400 })
  expect((await ask(`GET v1/activities/${guid}`)).body).toMatchObject({ notes: 'Hot', ftp: 125, data: { workoutDataPoints: [{ t: 1 }] } })

  expect((await ask(`DELETE v4/workoutrecords?id=${guid}`)).status).toBe(204)
  expect((await ask(`DELETE v1/activities/${guid}`)).status).toBe(204)
  expect({ status: await status(), body: (await ask('GET v4/workoutrecords')).body }).toEqual({ status: 2, body: [] })
  // The ride was deleted, so the same upload is a late repetition and is ignored.
  await ask('PUT v4/workoutrecords', upload, asSent)
  expect(await status()).toBe(2)
})

test('hub messages reach only the connections of their member', async () => {
  running().member('other', {}, 'secret')
  const own = await listen()
  const others = await listen(clientOf(running(), 'other', 'secret'))

  const message = { name: 'FitnessThresholdUpdated', params: { type: 17, value: 260 }, environmentName: 'dev01' }
  expect((await ask('POST standin/hub', { username: 'demo', ...message })).body.connections).toBeGreaterThan(0)
  await ask('POST v1/signalr/test', { ...message, name: 'TestParams' })
  await expect.poll(() => own.length).toBe(3)
  expect(own.slice(1).map(({ target, arguments: [{ name, params }] }) => [target, name, params])).toEqual([
    ['receive-dev01', 'FitnessThresholdUpdated', message.params],
    ['test-dev01', 'TestParams', message.params],
  ])
  expect(others).toEqual([{}])
})

test('the hub refuses connections without a token, and drops all connections when offline', async () => {
  const refused = new WebSocket(`${running().url.replace('http', 'ws')}/v1/signalr/hub?access_token=guessed`)
  const [error] = await once(refused, 'error')
  expect(error.message).toContain('401')
  await listen()
  const socket = sockets.at(-1)!
  running().set({ offline: true })
  const [code] = await once(socket, 'close')
  running().set({ offline: false })
  expect(code).toBe(1006)
})
