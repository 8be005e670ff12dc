import { expect, test } from 'vitest'
import { serviceForTests } from './test-client'

const { running, ask } = serviceForTests()

const blockId = (number: number) => btoa(String(number).padStart(6, '0'))

test("an interrupted upload continues where it stopped, and counts only when it's complete", async () => {
  const name = 'logs_1001.zip'
  const held = async () => [(await ask(`HEAD v2/applicationlogs/${name}`)).status, (await ask(`GET v2/applicationlogs/${name}`)).body]
  const send = async (number: number) =>
    (await ask('POST v2/applicationlogs/stream', { name, blockId: blockId(number), chunk: btoa('part') })).status
  const complete = async (...numbers: number[]) =>
    (await ask('POST v2/applicationlogs/stream-complete', { fileName: name, blockIds: numbers.map(blockId) })).status

  expect(await held()).toEqual([404, 0])
  expect([await send(0), await send(2)]).toEqual([201, 201])
  expect(await held()).toEqual([404, 1])
  expect([await complete(0, 2), await complete(2), await complete(0, 1, 2)]).toEqual([400, 400, 400])
  await send(1)
  expect([await complete(1, 2), await complete(0, 1, 2)]).toEqual([400, 201])
  expect(await held()).toEqual([200, 3])
  expect((await ask(`HEAD v2/bletapes/${name}`)).status).toBe(404)
})

test('a support archive is uploaded as a form', async () => {
  const form = new FormData()
  form.set('file', new Blob(['PK']), 'data_1001.zip')
  form.set('blockId', blockId(0))
  const { status } = await fetch(`${running().url}/v1/support/appdata`, {
    method: 'POST',
    headers: { authorization: `Basic ${btoa('demo:ride-on')}` },
    body: form,
  })
  expect(status).toBe(201)
  expect((await ask('POST v1/support/appdata-complete', { fileName: 'data_1001.zip', blockIds: [blockId(0)] })).status).toBe(201)
})
