import { once } from 'node:events'
import { connect as connectSocket } from 'node:net'
import multicastDns, { type ResponsePacket } from 'multicast-dns'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { Rider } from '../devices/rider'
import { type RunningSimulation, startSimulation } from '../devices/server'
import { Simulation } from '../devices/simulation'
import { advertise } from './advertising'
import { startNetworkTrainer } from './trainer'

const measurement = '00002a6300001000800000805f9b34fb'
const controlPoint = 'a026e0050a7d4ab397faf1500f9feb8b'

let simulation: RunningSimulation | undefined
afterEach(() => simulation?.close())

async function start(isAtOnce = false) {
  // Time passes five times as fast for the simulated rider, so that the test is shorter.
  const rider = new Rider(() => performance.now() * 5)
  const running = await startSimulation(0, new Simulation(undefined, rider))
  simulation = running
  const commands: string[] = []
  const trainer = await startNetworkTrainer({ port: 0, simulatorPort: running.port, isAtOnce, report: (text) => commands.push(text) })
  onTestFinished(() => trainer.close())
  const socket = connectSocket(trainer.port, '127.0.0.1')
  onTestFinished(() => void socket.destroy())
  const heard: string[] = []
  let unread = Buffer.alloc(0)
  socket.on('data', (bytes) => {
    unread = Buffer.concat([unread, bytes])
    while (unread.length > 5 && unread.length >= 6 + unread[5]!) {
      heard.push(unread.subarray(0, 6 + unread[5]!).toString('hex'))
      unread = unread.subarray(6 + unread[5]!)
    }
  })
  await once(socket, 'connect')
  const say = (hex: string) => socket.write(Buffer.from(hex.replaceAll(' ', ''), 'hex'))
  const power = () =>
    Buffer.from(heard.findLast((frame) => frame.startsWith(`010600000`) && frame.includes(measurement))?.slice(48, 52) ?? '', 'hex')
  return { rider, running, commands, socket, heard, say, watts: () => (power().length ? power().readInt16LE() : undefined) }
}

test('the trainer sends measurements, obeys its control point, and rolls out', async () => {
  const { rider, running, commands, heard, say, watts } = await start()
  say(`01 05 00 00 0011 ${measurement} 01`)
  say(`01 05 07 00 0011 ${controlPoint} 01`)
  await expect.poll(() => heard).toEqual(expect.arrayContaining([`010500000010${measurement}`, `010507000010${controlPoint}`]))
  // The trainer's measurement contains the power, then turns of wheel and crank.
  await expect.poll(() => heard.at(-1)).toMatch(new RegExp(`^01060000001e${measurement}30009600.{20}$`))
  const orders = [
    // The command for 250 W is sent to the trainer in two pieces, which it has to join.
    ['13', '42fa00', 250],
    ['12', '4109', 500],
    ['13', '40ff1f', 280],
  ] as const
  for (const [length, order, power] of orders) {
    heard.length = 0
    say('01 04 05')
    say(`00 00${length} ${controlPoint} ${order}`)
    await expect.poll(() => heard).toContain(`010600000014${controlPoint}01${order.slice(0, 2)}0100`)
    expect(heard).toContain(`010405000010${controlPoint}`)
    await expect.poll(watts).toBe(power)
  }
  expect(commands).toEqual(['250 W', 'level 9', 'resistance 50 %'])

  say(`01 04 01 00 0011 ${controlPoint} 49`)
  await expect.poll(() => heard).toContain(`010600000014${controlPoint}01490100`)
  await expect.poll(() => rider.ride().speed).toBeGreaterThan(37)
  // After two more measurements the trainer has noticed the rider's speed.
  heard.length = 0
  await expect.poll(() => heard.length).toBeGreaterThan(1)
  running.tell('stop')
  await expect.poll(() => heard.find((frame) => frame.startsWith(`010600000017${controlPoint}5a`))).toMatch(/647d1000$/)

  running.tell('refuse')
  say(`01 04 02 00 0013 ${controlPoint} 420100`)
  await expect.poll(() => heard).toContain(`010600000014${controlPoint}01420000`)
  expect(commands.at(-1)).toBe('refuses 1 W')

  running.tell('mute')
  heard.length = 0
  say(`01 04 03 00 0013 ${controlPoint} 42c800`)
  running.tell('pedal')
  await expect.poll(watts).toBe(200)
  expect(heard.filter((frame) => frame.startsWith(`0106000000`) && frame.includes(controlPoint))).toEqual([])
})

test("unknown messages are refused, and a stream that doesn't follow the protocol is closed", async () => {
  const { socket, heard, say } = await start()
  const refused = [
    ['01 01 00 00 0000', '010100010000'],
    ['02 04 01 00 0000', '010401070000'],
    [`01 04 02 00 0012 ${measurement} 4201`, '010402050000'],
    [`01 04 03 00 0010 ${measurement.replace('2a63', '2a37')}`, '010403040000'],
  ]
  say(refused.map(([message]) => message).join(''))
  await expect.poll(() => heard).toEqual(refused.map(([, answer]) => answer))
  say('01 04 00 00 0401')
  await once(socket, 'close')
})

test('with `isAtOnce`, a target is reported as power before the rider reaches it', async () => {
  const { heard, say, watts } = await start(true)
  say(`01 05 00 00 0011 ${measurement} 01`)
  await expect.poll(watts).toBe(150)
  heard.length = 0
  say(`01 04 00 00 0013 ${controlPoint} 422003`)
  await expect.poll(watts, { interval: 1 }).toBeDefined()
  expect(heard.filter((frame) => frame.includes(measurement)).every((frame) => frame.slice(48, 52) === '2003')).toBe(true)
})

test('the trainer closes its connections when the simulator starts or ends, as its rider changes', async () => {
  const { running, socket, say, watts } = await start()
  say(`01 05 00 00 0011 ${measurement} 01`)
  await expect.poll(watts).toBe(150)
  await running.close()
  await once(socket, 'close')
})

test('programs on this computer find the trainer by its service', async () => {
  const searchPort = 40_000 + (process.pid % 20_000)
  const advertising = advertise('Wahoo KICKR 5A3F', 1234, searchPort)
  const search = multicastDns({ interface: '127.0.0.1', bind: '0.0.0.0', port: searchPort })
  onTestFinished(async () => {
    await advertising.close()
    await new Promise<void>((resolve) => search.destroy(resolve))
  })
  const answers: ResponsePacket['answers'] = []
  search.on('response', (packet) => answers.push(...packet.answers))
  await expect
    .poll(() => {
      search.query('_wahoo-fitness-tnp._tcp.local', 'PTR')
      return answers.map(({ type, name }) => `${type} ${name}`)
    })
    .toContain('SRV Wahoo KICKR 5A3F._wahoo-fitness-tnp._tcp.local')
  expect(answers).toContainEqual(expect.objectContaining({ type: 'A', data: '127.0.0.1' }))
})
