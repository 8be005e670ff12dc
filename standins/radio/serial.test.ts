import { once } from 'node:events'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { type RunningSimulation, startSimulation } from '../devices/server'
import { type SerialPort, serialPorts } from './'

let simulation: RunningSimulation
beforeEach(async () => {
  simulation = await startSimulation()
})
afterEach(() => simulation.close())

/** Opens the serial port of a Bluetooth dongle and collects what the dongle sends, each message as a line of hexadecimal text. */
async function openDongle() {
  const { SerialPort } = serialPorts(simulation.port)
  const [{ path }] = (await SerialPort.list()) as [{ path: string }]
  const port: SerialPort = new SerialPort({ path, baudRate: 115_200, autoOpen: false })
  onTestFinished(() => port.close())
  let heard = ''
  port.on('data', (bytes: Buffer) => (heard += bytes.toString('hex')))
  await new Promise<void>((resolve, reject) => port.open((error) => (error ? reject(error) : resolve())))
  const packets = () => {
    const list: string[] = []
    for (let at = 0; at < heard.length; at += 8 + 2 * Number.parseInt(heard.slice(at + 2, at + 4), 16)) {
      list.push(heard.slice(at, at + 8 + 2 * Number.parseInt(heard.slice(at + 2, at + 4), 16)))
    }
    return list
  }
  /** Sends a command to the dongle and waits for messages that begin with these answers. Returns all messages that arrived. */
  const ask = async (command: string, ...answers: string[]) => {
    heard = ''
    port.write(Buffer.from(command.replaceAll(' ', ''), 'hex'))
    for (const answer of answers) await expect.poll(packets).toContainEqual(expect.stringMatching(`^${answer.replaceAll(' ', '')}`))
    return packets()
  }
  return { port, packets, ask }
}

const startScan = '00 01 06 02 01'
const strap = '011200 0000c0'

test('a host finds the dongle, resets it and scans', async () => {
  const { SerialPort } = serialPorts(simulation.port)
  expect(await SerialPort.list()).toEqual([expect.objectContaining({ manufacturer: 'Bluegiga', vendorId: '2458' })])
  const { ask } = await openDongle()
  // Sends the dongle's first commands, as an application does: disconnects all devices, ends what is in progress, says hello, and asks for
  // the version. Then sends a command in two pieces.
  expect(await ask('00 01 03 00 00', '00 03 03 00 00 8601')).toHaveLength(1)
  await ask('00 00 06 04', '00 02 06 04 8101')
  await ask('00 00 00 01 00 00', '00 00 00 01')
  await ask('00 08', '00 0c 00 08')
  await ask(startScan, '00 02 06 02 0000')
  // The trainer's advertisement contains signal strength, flags, the Bluetooth service for fitness machines, and the name.
  const advertisement = `80 20 06 00 .. 00 114700 0000c0 01 ff 15 020106 03032618 0d09 ${Buffer.from('Trainer 4711').toString('hex')}`
  await ask('', advertisement)
  await ask('00 00 07 00', '80 02 00 06 8401')
})

test("a strap is connected, lists its attributes, and sends its heart rate until it's switched off", async () => {
  const { ask, packets } = await openDongle()
  const connect = `00 0f 06 03 ${strap} 01 1800 6801 c800 0000`
  await ask(connect, '00 03 06 03 0000 00', `80 10 03 00 00 05 ${strap} 01 1800 c800 0000 ff`)

  const table = await ask('00 05 04 03 00 0100 ffff', '80 05 04 01 00 0000')
  expect(table.slice(0, 5)).toEqual([
    '0003040300' + '0000',
    '8006040400010002' + '0028',
    '8006040400020002' + '0328',
    '8006040400030002' + '372a',
    '8006040400040002' + '0229',
  ])
  const services = await ask('00 08 04 01 00 0100 ffff 02 0028', '80 05 04 01 00 0000')
  expect(services.slice(1, 3)).toEqual(['80080402000100040002' + '0d18', '80080402000500080002' + '0f18'])
  const characteristics = await ask('00 08 04 02 00 0100 ffff 02 0328', '80 05 04 01 00 0000')
  // This characteristic of the trainer can send notifications, and its value has the number 3.
  expect(characteristics[1]).toBe('800a0405000200030510' + '0300372a')

  await ask('00 03 04 04 00 0700', '80 06 04 05 00 0700 00 01 55')
  await ask('00 03 04 04 00 0300', '80 05 04 01 00 0204 0300')
  await ask('00 06 04 05 00 0400 02 0100', '80 05 04 01 00 0000 0400', '80 07 04 05 00 0300 01 02 06')
  await ask('00 01 03 01 00', '00 02 03 01 00 [b-c].')
  simulation.tell('off', 'strap')
  await expect.poll(packets).toContain('800303040008' + '02')
})

test('a trainer accepts commands, and a second request before the first has ended is refused', async () => {
  const { ask } = await openDongle()
  await ask(startScan, '80')
  await ask('00 0f 06 03 114700 0000c0 01 1800 6801 c800 0000', '80 10 03 00')
  const [first, second] = await ask('00 03 04 04 00 0300 00 03 04 04 00 0300', '80 .. 04 05 00 0300')
  expect({ first, second }).toEqual({ first: '0003040400' + '0000', second: '0003040400' + '8101' })
  // The trainer rejects commands until the application has subscribed to its answers.
  await ask('00 05 04 05 00 0c00 01 00', '80 05 04 01 00 0e04 0c00')
  await ask('00 06 04 05 00 0d00 02 0200', '80 05 04 01 00 0000 0d00')
  await ask('00 05 04 05 00 0c00 01 00', '80 08 04 05 00 0c00 02 03 800001')
  await ask('00 07 04 05 00 0c00 03 05fa00', '80 08 04 05 00 0c00 02 03 800501')
  await ask('00 01 03 00 00', '00 03 03 00 00 0000', '80 03 03 04 00 1602')
  await ask(startScan, '80 20 06 00 .. 00 114700')
})

test('the dongle is unplugged when Bluetooth is switched off', async () => {
  const { port } = await openDongle()
  const closed = once(port, 'close')
  simulation.tell('off', 'bluetooth')
  expect((await closed)[0]).toMatchObject({ disconnected: true })
  const { SerialPort } = serialPorts(simulation.port)
  expect(await SerialPort.list()).toEqual([])
  const error = await new Promise<Error | null>((resolve) => port.open(resolve))
  expect(error?.message).toContain('cannot open')
  simulation.tell('on', 'bluetooth')
  expect(await new Promise((resolve) => port.open(resolve))).toBeNull()
})
