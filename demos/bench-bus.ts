// Measures how much longer a message takes from one window to another over the application's message bus than over the bare connections
// below it.
import { MainMessageBus } from '../src/core/bus/main-message-bus'
import type { MessageBus } from '../src/core/bus/message-bus'
import { type Message, MessageType } from '../src/core/bus/message-type'
import type { Machine } from '../src/platform/machine'
import { ipc } from '../src/platform/main/ipc'
import { inScratch, openBus, runIn } from './shared/scratch'

/**
 * Globals of a window's page. Only the functions handed to `runIn` use them, and these get all
 * other values as arguments.
 */
declare const bus: MessageBus
declare const machine: Machine

const MOST = 5
const ROUNDS = 100
const there: Message = { type: MessageType.EntitiesSaved, name: 'Activity', ids: [6383966400123, 6383966400124] }
/**
 * The reply has a type of its own, so it doesn't match the subscription that sends it.
 */
const back: Message = { ...there, type: MessageType.EntitiesDeleted }

await inScratch(async () => {
  ipc.handle('get-bus-channels', () => undefined)
  const main = new MainMessageBus(ipc)
  const [asking, answering] = await Promise.all([openBus(main), openBus(main)])
  // Relays each window's bare messages to the other one, so that the bare way also leads through
  // the main process.
  for (const [from, to] of [
    [asking, answering],
    [answering, asking],
  ] as const)
    ipc.on('bare', (sender, message) => sender === from.document && to.document?.send('bare', message))

  await runIn(
    answering,
    (there, back) => {
      bus.subscribe(there.type, () => void bus.publish(back))
      machine.on('bare', () => machine.send('bare', back))
    },
    there,
    back,
  )
  const measure = () =>
    runIn(
      asking,
      async (rounds, there, back) => {
        const time = async (listen: (done: () => void) => () => void, send: () => unknown) => {
          const start = performance.now()
          for (let round = 0; round < rounds; round++) {
            // Listens before it sends, so that a quick reply isn't missed. The listener is removed
            // before the next round starts, so one reply ends one round.
            await new Promise<void>((resolve) => {
              const end = listen(() => {
                end()
                resolve()
              })
              void send()
            })
          }
          // A round goes there and back, hence the 2: 100 rounds in 80 ms are 0.4 ms for one way.
          return (performance.now() - start) / rounds / 2
        }
        return {
          bus: await time(
            (done) => bus.subscribe(back.type, done),
            () => bus.publish(there),
          ),
          bare: await time(
            (done) => machine.on('bare', done),
            () => machine.send('bare', there),
          ),
        }
      },
      ROUNDS,
      there,
      back,
    )

  // The first measurement isn't counted, as code that runs for the first time is slower.
  await measure()
  const times: { bus: number; bare: number }[] = []
  for (let run = 0; run < 7; run++) times.push(await measure())
  // Index 3 is the middle of the seven sorted times, so up to three disturbed runs on one side
  // can't become the result.
  const median = (of: 'bus' | 'bare') => times.map((time) => time[of]).sort((a, b) => a - b)[3]!
  const ratio = median('bus') / median('bare')
  console.log(`From window to window: ${median('bare').toFixed(2)} ms bare, ${median('bus').toFixed(2)} ms over the bus`)
  console.log(`bus / bare = ${ratio.toFixed(2)} (at most ${MOST})`)
  if (ratio > MOST) process.exitCode = 1
})
