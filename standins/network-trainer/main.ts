// npm run network-trainer: simulates a trainer that applications on this computer can use over the network. With -- --at-once the trainer
// reports the power of a target as soon as that is set, without the time that a rider needs to reach it.
import { advertise } from './advertising'
import { startNetworkTrainer } from './trainer'

const name = 'Wahoo KICKR 5A3F'
/** Network port on which applications expect the trainer. */
const port = 36_866

try {
  const trainer = await startNetworkTrainer({
    port,
    isAtOnce: process.argv.includes('--at-once'),
    report: (command) => console.log(`${new Date().toTimeString().slice(0, 8)}.${`${Date.now() % 1000}`.padStart(3, '0')} ${command}`),
  })
  const advertising = advertise(name, trainer.port)
  console.log(`${name} is in the network of this computer, until this program ends. Its commands:`)
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void Promise.all([advertising.close(), trainer.close()]))
} catch (error) {
  const isTaken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE'
  console.error(isTaken ? `Port ${port} is taken, perhaps by another network trainer.` : (error as Error).message)
  process.exitCode = 1
}
