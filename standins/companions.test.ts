import { once } from 'node:events'
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { addressOf } from '../src/platform/main/second-start'
import { runOn } from './companions'

/** Milliseconds that an application gets to restart before the service that it uses ends. */
const patience = 1000

async function listen(place: number | string) {
  const sockets: Socket[] = []
  const server = createServer((socket) => sockets.push(socket)).listen(place)
  await once(server, 'listening')
  return { server, sockets }
}

/** Simulates a running application: listens at the address by which simulated services notice whether the application still runs. */
async function startApplication(folder: string) {
  const { server, sockets } = await listen(addressOf(folder))
  const end = () => {
    server.close()
    for (const socket of sockets) socket.destroy()
  }
  onTestFinished(end)
  return { end, isUsed: () => sockets.length > 0 }
}

async function newService() {
  const { server } = await listen(0)
  const { port } = server.address() as AddressInfo
  await new Promise((resolve) => server.close(resolve))
  const isClosed = vi.fn()
  const begin = async () => {
    const service: Server = createServer().listen(port)
    await once(service, 'listening')
    return { close: async () => void service.close(isClosed) }
  }
  const runBeside = (application: string) => runOn(port, begin, application, patience)
  return { port, isClosed, runBeside }
}

test('A service beside the application ends with the last application that uses it, also after that has restarted', async () => {
  const { runBeside, isClosed } = await newService()
  const first = `first ${process.pid}`
  const second = `second ${process.pid}`
  const one = await startApplication(first)
  expect(await runBeside(first)).toBeDefined()
  expect(await runBeside(second)).toBeUndefined()
  let other = await startApplication(second)
  await expect.poll(other.isUsed).toBe(true)
  one.end()
  await wait(patience * 1.5)
  other.end()
  other = await startApplication(second)
  await expect.poll(other.isUsed).toBe(true)
  expect(isClosed).not.toHaveBeenCalled()
  other.end()
  await expect.poll(() => isClosed.mock.calls.length).toBe(1)
})

test('A service that no application uses any more gives way to the next one, which may be newer', async () => {
  const { runBeside, isClosed } = await newService()
  const application = await startApplication(`old ${process.pid}`)
  await runBeside(`old ${process.pid}`)
  await expect.poll(application.isUsed).toBe(true)
  application.end()
  // The simulated service notices the end of an application a moment later.
  await wait(50)
  expect(await runBeside(`new ${process.pid}`)).toBeDefined()
  expect(isClosed).toHaveBeenCalledOnce()
})

test('An error names the port that another program holds', async () => {
  const { port, runBeside } = await newService()
  const { server } = await listen(port)
  onTestFinished(() => void server.close())
  await expect(runBeside('any')).rejects.toThrow(`another program has port ${port}`)
})
