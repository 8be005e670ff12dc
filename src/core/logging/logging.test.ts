import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { MessageBus } from '../bus/message-bus'
import { MessageType } from '../bus/message-type'
import { core } from '../core-services'
import { fill, getContainer, newContainer, one, ready } from '../services'
import { DefaultLogger } from './default-logger'
import { describeError, describeErrorMessage, ensureReadableStack } from './errors'
import { ITaggedLogger, LoggingToMessageBus, logger, TaggedLogger, TaggedLoggerFactory } from './tagged-logger'

beforeAll(() => {
  vi.stubEnv('FORCE_TEST_LOGGING', 'yes')
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterAll(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

class Own {
  get stack(): string {
    throw new Error('no look')
  }
}
const circle: Record<string, unknown> = {}
circle.self = circle

test.each([
  [['Deleting', '/log/7.zip'], 'Deleting /log/7.zip'],
  [
    [{ headers: { Authorization: 'Basic QQ==', 'set-cookie': ['a=b'], accept: '*/*' } }],
    '{"headers":{"Authorization":"<redacted>","set-cookie":"<redacted>","accept":"*/*"}}',
  ],
  [['a', undefined, null, 1.5, true], 'a  null 1.5 true'],
  [[new TypeError('no power'), new Error('')], 'TypeError: no power Error'],
  [[circle, Symbol('s')], '[object Object] Symbol(s)'],
])('%o is logged as %s', (values, line) => {
  const log = vi.fn()
  new TaggedLogger('Rides', { log }).log(...values)
  expect(log).toHaveBeenCalledWith('Rides', line, null)
})

test.each([
  [{ code: 7, cookie: 'a' }, '{"code":7,"cookie":"<redacted>"}', '{"code":7,"cookie":"<redacted>"}'],
  [{ message: 'm', code: 7 }, '{"message":"m","code":7}', 'm'],
  [Object.assign(new Error('lost'), { stack: 'Error: lost\n  at ride' }), 'Error: lost\n  at ride', 'lost'],
  [new Own(), '[object Object]', '[object Object]'],
  [Object.create(null), '<thrown value with no readable description>', '<thrown value with no readable description>'],
  [null, 'null', 'null'],
  ['text', 'text', 'text'],
])('`describeError` and `describeErrorMessage` describe %o', (thrown, full, short) => {
  expect({ describeError: describeError(thrown), describeErrorMessage: describeErrorMessage(thrown) }).toEqual({
    describeError: full,
    describeErrorMessage: short,
  })
})

test("An error whose stack can't be read gets a readable one", () => {
  const failure = Object.assign(new Own(), { name: 'HttpError', message: 'gone' })
  ensureReadableStack(failure)
  expect(failure.stack).toBe('HttpError: gone')
  ensureReadableStack(Object.freeze(new Own()))
})

test('Loggers from the service container write to the bus with the tag of their service', () => {
  const bus = new MessageBus()
  const heard: unknown[] = []
  bus.subscribe(MessageType.WriteLog, ({ tag, message, indexWithLogEntries }) => heard.push([tag, message, indexWithLogEntries]))
  class Rides {
    constructor(readonly log: TaggedLogger) {}
  }
  const services = fill(newContainer(), core, [ready(bus, MessageBus), one(Rides, [logger('Rides')])])
  services.get(Rides).log.logWithIndexing('saved')
  services.get(ITaggedLogger).logWithoutIndexing('saved')
  services.get(TaggedLoggerFactory).makeTaggedLogger('Bike').log('saved')

  const early = new DefaultLogger('FileSystem')
  early.log('before there are services')
  fill(getContainer(), [ready(services.get(LoggingToMessageBus), LoggingToMessageBus)])
  early.log('after')
  expect(heard).toEqual([
    ['Rides', 'saved', true],
    ['TaggedLogger-not-named', 'saved', false],
    ['Bike', 'saved', null],
    ['FileSystem', 'after', null],
  ])
})
