import { expect, test } from 'vitest'
import { CancellationError, CancellationTokenSource } from '../../api/http/cancellation'
import { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import { fill, newContainer, ready } from '../../core/services'
import { SyncAction } from './action'
import { MetricsAccumulator, withCallMetrics } from './metrics'
import { type RunContext, SyncActionCheckpoint } from './run'
import { SyncThroughput, ThroughputSetting } from './throughput'
import { SyncContext } from './unit'

class Unit extends SyncContext {
  constructor(
    context: RunContext,
    private readonly work: () => unknown,
  ) {
    super(context)
  }

  async execute() {
    this.setIsProductive(true)
    await this.work()
  }
}

/** Runs an action that consists of these units of sync work. Returns its result, its state and the messages that it published. */
async function run(
  works: (() => unknown)[],
  { shouldRun = true, checkpoint = async () => {} } = {},
  token = new CancellationTokenSource().token,
) {
  const messageBus = new MessageBus()
  const published: string[] = []
  messageBus.subscribe(MessageType.SyncAction, ({ op }) => void published.push(op))
  messageBus.subscribe(MessageType.TrackedAction, ({ value }) => void published.push(value.action))
  const container = fill(newContainer(), [
    ready({ makeTaggedLogger: () => ({ logWithoutIndexing: () => {} }) } as unknown as TaggedLoggerFactory, TaggedLoggerFactory),
    ready(checkpoint, SyncActionCheckpoint),
  ])
  const throughput = new ThroughputSetting()
  throughput.throughput = SyncThroughput.Low
  const context = { messageBus, container, throughput } as unknown as RunContext
  class Action extends SyncAction {
    readonly name = 'Test'
    protected getCommands = () => works.map((work) => new Unit(context, work))
    protected override shouldRun = async () => shouldRun
    protected override determineThroughput = async () => SyncThroughput.High
  }
  const action = new Action(context)
  const result = await action.run(token).catch((error) => error)
  return { result, published, isProductive: action.isProductive, level: throughput.throughput }
}

const fine = () => {}
const broken = () => Promise.reject(new Error('broken'))

test('all units run even if one of them fails, but a cancellation ends the run', async () => {
  const levels = { level: SyncThroughput.Low, isProductive: true }
  const done = 'SyncCommandExecuted'
  expect(await run([fine, broken, fine])).toEqual({ result: false, published: ['Started', done, done, 'Completed'], ...levels })
  expect(await run([fine])).toEqual({ result: true, published: ['Started', done, 'Completed'], ...levels })
  const source = new CancellationTokenSource()
  const checkpoint = async () => source.cancel()
  expect(await run([fine], { checkpoint }, source.token)).toMatchObject({
    result: expect.any(CancellationError),
    published: ['Started', 'Completed'],
  })
  expect(await run([fine], { shouldRun: false })).toMatchObject({ result: false, published: ['Completed'] })
})

test('calls are counted and timed, but not calls within other calls', async () => {
  const service = withCallMetrics({
    get: () => 1,
    async post() {
      await Promise.resolve()
      return service.get()
    },
    fail: () => Promise.reject(new Error('no')),
  })
  const metrics = new MetricsAccumulator()
  const end = metrics.gatherMetrics(service)
  expect([service.get(), await service.post(), await service.post(), await service.fail().catch(() => 'failed')]).toEqual([
    1,
    1,
    1,
    'failed',
  ])
  end()
  service.get()
  expect(metrics.actions).toBe('get|post(2)')
  expect(metrics.duration).toBeGreaterThan(0)
})
