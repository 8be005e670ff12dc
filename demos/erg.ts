// Sets power targets for the simulated trainer, as a workout does: npm run demo:erg -- "200 30, 250 30" means 200 W for 30 s, then 250 W
// for 30 s. It opens the application, signs in and connects all devices. Meanwhile `npm run simulator` can show and control the devices.
import { setTimeout as wait } from 'node:timers/promises'
import { openReadyApplication } from './shared/ready-application'

const steps = (process.argv[2] ?? '').split(',').map((step) => step.trim().split(/\s+/).map(Number))
if (!steps.every((step) => step.length === 2 && step.every((number) => number > 0))) {
  console.error('Say which watts for how many seconds: npm run demo:erg -- "200 30, 250 30"')
  process.exit(2)
}

/** Global object of the main window's page from which its services can be got by name, such as the one for the member's profile. */
declare const services: { get(name: symbol): any }

/**
 * Runs in the main window's page: sets the trainer's target in watts, corrected by the difference between trainer and power meter. Returns
 * the measured power.
 */
function hold(watts: number) {
  const { ftp } = services.get(Symbol.for('MemberService')).current
  const offset = services.get(Symbol.for('PowerMatchCoordinator')).calculatePowerMatchOffset(watts, (100 * watts) / ftp)
  services.get(Symbol.for('TrainerModeConfigurationSession')).setWorkoutTrainerModeToErg(watts + offset)
  const { power, realPowerSource } = services.get(Symbol.for('RideSensorData'))
  return { told: watts + offset, power, source: realPowerSource }
}

const { run, end } = await openReadyApplication()
try {
  const start = performance.now()
  let second = 0
  for (const [watts, seconds] of steps as [number, number][]) {
    for (let left = seconds; left > 0; left--) {
      const { told, power, source } = await run(hold, watts)
      const shown = power === null ? 'no power' : `${power} W from ${source}`
      console.log(`${new Date().toLocaleTimeString('en-GB')}  ${watts} W, the trainer is told ${Math.round(told)} W: ${shown}`)
      await wait(++second * 1000 - (performance.now() - start))
    }
  }
} catch (error) {
  console.error((error as Error).message)
  process.exitCode = 1
}
await end()
process.exit()
