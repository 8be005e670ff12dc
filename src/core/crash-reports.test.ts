/*
 * Follows errors from the place where they are reported to the request that the crash-report
 * service gets. A local HTTP server stands in for the service and collects key and body in
 * `received`, so the first test covers the real `fetch` and the JSON on the wire. The other tests
 * cover failed sending, the rewriting of script paths and the queue in front of the error
 * reporter.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { autorun, observable, runInAction } from 'mobx'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type ErrorReporter, reportError, setErrorReporter } from './background-errors'
import { BusValueProducer } from './bus/bus-values'
import { MessageBus } from './bus/message-bus'
import { CrashReportClient, RaygunNodeErrorHandler, rewriteStackFramePath } from './crash-reports'
import type { SystemInfoProvider } from './system-info'

const received: any[] = []
const service = createServer(async (request, answer) => {
  received.push({ key: request.headers['x-apikey'], ...JSON.parse(await text(request)) })
  answer.writeHead(202).end()
})
/**
 * Port 0 lets the system pick a free port, so the address is known only after `beforeAll`. Read it
 * inside a test, not while the file loads.
 */
let crashReportAddress = ''
beforeAll(async () => {
  await once(service.listen(0, '127.0.0.1'), 'listening')
  crashReportAddress = `http://127.0.0.1:${(service.address() as AddressInfo).port}/entries`
})
afterAll(() => service.close())

const systemInfo = {
  isRelease: true,
  appChannel: 'Beta',
  appVersion: '1.2.3.4',
  framework: 'Node',
  osName: 'Mac',
  agentString: 'agent',
  bundleHash: 'abc',
} as SystemInfoProvider

test('A release reports errors with the build, the device layer and the member', async () => {
  const bus = new MessageBus()
  // Produced before the handler exists: a consumer that joins later must still get the latest
  // value.
  new BusValueProducer('RaygunCustomData', bus).produce({ Name: 'Ada', WorkoutId: 7 })
  const client = new CrashReportClient({ crashReportAddress, raygunApiKey: 'key' })
  const handler = new RaygunNodeErrorHandler(systemInfo, bus, client)
  handler.tagDeviceLayer('Websocket')
  const error = new TypeError('no power')
  // A fixed stack makes the frames predictable. The second line has no parentheses, so its method
  // name comes out empty.
  error.stack = 'TypeError: no power\n    at ride (file:///opt/gf/dist/node/main.js:7:12)\n    at node:events:1:2'
  handler.handleError(error, { WorkoutId: 8 })
  // `handleError` doesn't return the promise of the sending, so the test has to wait until the
  // server has the report.
  await vi.waitFor(() => expect(received).toHaveLength(1))
  expect(received[0]).toEqual({
    key: 'key',
    OccurredOn: expect.stringMatching(/Z$/),
    Details: {
      Version: '1.2.3.4',
      User: { Identifier: 'Ada', UUID: 'agent', IsAnonymous: false },
      Tags: ['channel-Beta', 'platform-Node-Mac', 'device-layer-Websocket'],
      UserCustomData: { Name: 'Ada', WorkoutId: 8 },
      Error: {
        ClassName: 'TypeError',
        Message: 'no power',
        StackTrace: [
          { MethodName: 'ride', FileName: 'file://node/main-abc.js', LineNumber: 7, ColumnNumber: 12 },
          { MethodName: '', FileName: 'node:events', LineNumber: 1, ColumnNumber: 2 },
        ],
      },
    },
  })
})

test("When a report can't be sent, the reason is written to the console and no error is thrown", async () => {
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Without a key, `required` throws before anything is posted. The second client has a key but
  // gets no connection, so there the failure comes from `fetch`.
  await new CrashReportClient({ crashReportAddress }).send('text')
  await new CrashReportClient({ crashReportAddress: 'http://127.0.0.1:1', raygunApiKey: 'key' }).send(null)
  expect(complaint.mock.calls.map(([, error]) => String(error))).toEqual([
    expect.stringContaining('VITE_RAYGUN_API_KEY'),
    'TypeError: fetch failed',
  ])
  complaint.mockRestore()
})

// The last `dist` folder in a path counts: '/opt/dist/gf/dist/page/assets/ride.js' keeps only
// 'page/assets/ride'. A page's origin is first replaced by '/dist/page/', and backslashes after
// `dist` stay as they are.
test.each([
  ['C:\\Program Files\\GlimmerFenn\\dist\\node\\main.js', 'file://node\\main-abc.js'],
  ['/opt/dist/gf/dist/page/assets/ride.js', 'file://page/assets/ride-abc.js'],
  ['https://web.example:65001/assets/ride.js', 'file://page/assets/ride-abc.js'],
  ['/opt/gf/dist/node_modules/ws/lib/socket.js', '/opt/gf/dist/node_modules/ws/lib/socket.js'],
  ['node:events', 'node:events'],
  [undefined, undefined],
])('The path %s is reported as %s', (path, reported) => {
  expect(rewriteStackFramePath(systemInfo, path)).toBe(reported)
})

test('The first twenty errors are kept until there is a reporter, and errors of MobX reactions are reported too', () => {
  // No reporter has been set in this file so far, so these errors are queued. The 21st is dropped,
  // not the oldest.
  for (let i = 1; i <= 21; i++) reportError(i)
  const sendError = vi.fn()
  setErrorReporter({ sendError } as Partial<ErrorReporter> as ErrorReporter)
  expect(sendError.mock.calls.map(([error]) => error)).toEqual(Array.from({ length: 20 }, (_, i) => i + 1))

  const power = observable.box(100)
  const quiet = vi.spyOn(console, 'error').mockImplementation(() => {})
  const stop = autorun(
    () => {
      if (power.get() === 0) throw new Error('coasting')
    },
    { name: 'watchPower' },
  )
  // MobX catches what a reaction throws, so this line doesn't fail. The error reaches the reporter
  // with the name given to `autorun`.
  runInAction(() => power.set(0))
  stop()
  quiet.mockRestore()
  expect(sendError).toHaveBeenLastCalledWith(new Error('coasting'), { derivationName: 'watchPower' })
})
