import { expect, test } from 'vitest'
import { SimpleEmitter } from '../core/simple-emitter'
import { CompletionType, type ControlMessage, type PlayerInternalEvent, PlayerMessage, PlayerStageType, type StageRecord } from './commands'
import { StageMachine } from './stage-machine'

const { Play, Pause, Save, Discard, Dispose } = PlayerMessage
const { Running, Paused, WorkoutComplete, Discarded } = PlayerStageType
const end = 'END_TICK_REACHED' as const

function attached() {
  const controlMessages = new SimpleEmitter<ControlMessage>()
  const internalEvents = new SimpleEmitter<PlayerInternalEvent>()
  const indexed: string[] = []
  let disposals = 0
  const machine = new StageMachine({ logWithIndexing: (line) => indexed.push(String(line)), logWithoutIndexing() {} }, () => disposals++)
  machine.attachAsFirstListener(controlMessages, internalEvents)
  const published: StageRecord[] = []
  machine.subscribe((record) => published.push(record))
  const send = (...types: (PlayerMessage | typeof end)[]) => {
    for (const type of types) type === end ? internalEvents.emit({ type }) : controlMessages.emit({ type } as ControlMessage)
  }
  return { machine, controlMessages, internalEvents, indexed, published, send, disposals: () => disposals }
}

test.each([
  ['pauses and goes on', [Play, Play, Pause, Pause, Play], [Running, Paused, Running]],
  ['may begin paused', [Pause, Play], [Paused, Running]],
  ['runs to its end, once', [Play, end, end, Play, Save], [Running, WorkoutComplete]],
  ['is saved while it stands still', [Play, Pause, Save, Pause], [Running, Paused, WorkoutComplete]],
  ['is discarded after it was saved, then nothing brings it back', [Save, Discard, Discard, Save, Play], [WorkoutComplete, Discarded]],
  ['publishes nothing any more once it is disposed', [Play, Dispose, Pause, Save, Dispose], [Running]],
])('a ride %s', (_, inputs, stages) => {
  const { published, send } = attached()
  send(...inputs)
  expect(published.map(({ stage }) => stage)).toEqual([null, ...stages])
})

test("the end of the course and an end by the rider can be told apart, and a paused ride can't reach its end", () => {
  const ranOut = attached()
  ranOut.send(Play, Pause, end)
  expect(ranOut.machine.current).toEqual({ stage: Paused, completionType: null })
  expect(ranOut.indexed).toEqual(['Error: player performed end tick while in stage: {"stage":1,"completionType":null}'])
  ranOut.send(Play, end)
  expect(ranOut.machine.current).toEqual({ stage: WorkoutComplete, completionType: CompletionType.EndTickReached })
  const ended = attached()
  ended.send(Save)
  expect(ended.machine.current).toEqual({ stage: WorkoutComplete, completionType: CompletionType.UserRequested })
})

test('later listeners see the new stage already, and disposal is requested once', () => {
  const { machine, controlMessages, internalEvents, send, disposals } = attached()
  const seen: unknown[] = []
  controlMessages.subscribe(() => seen.push(machine.current.stage))
  send(Play, Pause, Dispose, Dispose)
  expect(seen).toEqual([Running, Paused, Paused, Paused])
  expect(disposals()).toBe(1)
  expect(() => machine.attachAsFirstListener(controlMessages, internalEvents)).toThrow('StageMachine must be the first listener')
})

test('a listener for the first match is called once, immediately if the stage fits, and not again if it throws', () => {
  const { machine, send } = attached()
  const heard: string[] = []
  const isRunning = ({ stage }: StageRecord) => stage === Running
  machine.subscribeToFirst(isRunning, () => {
    heard.push('fails')
    throw new Error('No')
  })
  machine.subscribeToFirst(isRunning, () => heard.push('called off'))()
  expect(() => send(Play)).toThrow('No')
  machine.subscribeToFirst(isRunning, () => heard.push('at once'))
  send(Pause, Play)
  expect(heard).toEqual(['fails', 'at once'])
})
