// Simulates the devices on the port that GF_SIMULATOR names. `npm start` runs this program.
import { companions, failAs, runOn, tell } from '../companions'
import { startSimulation } from './server'

const port = companions.devices
await runOn(port, () => startSimulation(port)).then(
  () => tell(`A simulated rider with a trainer and sensors answers on port ${port}. "npm run simulator" shows and changes them.`),
  failAs('The simulated rider'),
)
