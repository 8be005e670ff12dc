/*
 * Runs a `CrashReporter` against a post function that only records what it gets. `start` joins the
 * reporter to observable credentials and a message bus, so a test changes these inputs, calls
 * `sendError` and reads the outcome from `sent`.
 */
import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { BusValueProducer } from './bus/bus-values'
import { MessageBus } from './bus/message-bus'
import { CrashReporter, initCrashReporter } from './crash-reporter'
import { type CrashReport, CrashReportClient } from './crash-reports'
import type { SystemInfoProvider } from './system-info'

const systemInfo = {
  isRelease: true,
  appChannel: 'Beta',
  appVersion: '1.2.3.4',
  framework: 'Node',
  osName: 'Mac',
  agentString: 'agent',
  bundleHash: 'abc',
} as SystemInfoProvider

function start(username: string | null = 'ada') {
  const sent: CrashReport['Details'][] = []
  // `send` runs without a pause up to its call of `post`, so a report is in `sent` as soon as
  // `sendError` returns.
  const client = new CrashReportClient({ crashReportAddress: 'http://reports', raygunApiKey: 'key' }, async (_, { body }) => {
    sent.push(JSON.parse(body).Details)
    return { status: 202 }
  })
  const credentials = observable({ username })
  const bus = new MessageBus()
  return { sent, credentials, bus, reporter: new CrashReporter(credentials, systemInfo, bus, client) }
}

test("A report combines the member's data, the attached data and the error's own; later ones win", () => {
  const { sent, bus, reporter } = start()
  reporter.attachCustomData('planBuilder', 'volume')
  reporter.attachCustomData('WorkoutId', 8)
  new BusValueProducer('RaygunCustomData', bus).produce({ Name: 'Ada', WorkoutId: 7 })
  reporter.tagDeviceLayer('V1')
  reporter.tagDeviceLayer('V2')
  reporter.sendError(new Error('one'), { Name: 'own' })
  reporter.detachCustomData('WorkoutId')
  reporter.sendError(new Error('two'))
  // Detaching WorkoutId 8 uncovers the bus's 7 again, because the two sources are kept apart and
  // merged anew on each change.
  expect(sent.map(({ UserCustomData }) => UserCustomData)).toEqual([
    { Name: 'own', WorkoutId: 8, planBuilder: 'volume' },
    { Name: 'Ada', WorkoutId: 7, planBuilder: 'volume' },
  ])
  expect(sent[0]).toMatchObject({
    Version: '1.2.3.4',
    Tags: ['channel-Beta', 'framework-Node', 'platform-Node-Mac', 'device-layer-V2'],
  })
})

test('Repeated and harmless errors are not sent', () => {
  const { sent, reporter } = start()
  // One flag covers every locked-database message, so the second is dropped despite its different
  // text. Noise counts only at the start of the trimmed message, so the last one is sent.
  const messages = [
    'SqliteError: database is locked',
    'again: database is locked',
    '  ResizeObserver loop limit exceeded',
    'ResizeObserver loop completed with undelivered notifications.',
    'After ResizeObserver loop limit exceeded',
  ]
  for (const message of messages) reporter.sendError(new Error(message))
  expect(sent.map((report) => report.Error.Message)).toEqual([messages[0], messages[4]])
})

test('Reports name the member who is signed in', () => {
  const { sent, credentials, reporter } = start(null)
  // Only null counts as signed out. An empty name is also reported as 'anonymous', but with
  // `IsAnonymous` false.
  for (const username of [null, '', 'ada']) {
    runInAction(() => (credentials.username = username))
    reporter.sendError(new Error('lost'))
  }
  expect(sent.map(({ User }) => [User.Identifier, User.IsAnonymous, User.UUID])).toEqual([
    ['anonymous', true, 'agent'],
    ['anonymous', false, 'agent'],
    ['ada', false, 'agent'],
  ])
})

test('Only a release sends reports, and it needs a key', () => {
  const credentials = { username: null }
  // This call returns before the key check and stores no reporter, so the next call gets as far as
  // the check and fails on the key that `systemInfo` lacks.
  initCrashReporter(credentials, { ...systemInfo, isRelease: false } as SystemInfoProvider, new MessageBus())
  expect(() => initCrashReporter(credentials, systemInfo, new MessageBus())).toThrow('raygunApiKey')
})
