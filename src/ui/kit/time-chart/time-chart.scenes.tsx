import { finishedRide } from './test-ride'
import { TimeChart } from './time-chart'

export const FinishedRide = () => <TimeChart options={finishedRide} height={200} />
