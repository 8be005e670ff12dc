// Started by `npm start` and `npm run simulator`, at the port that GF_SIMULATOR names.
import { simulatorPort } from './link'
import { startSimulation } from './server'

const port = simulatorPort()
await startSimulation(port).catch((error) => {
  // Those that answer there may have been started by hand.
  if (error.code === 'EADDRINUSE') process.exit()
  throw error
})
