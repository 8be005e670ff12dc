// Started by the application in place of the device service that released builds bring along, and with the same arguments.
import { startDeviceService } from './server'

const may = (argument: string) => !process.argv.includes(argument)
const radios = { bluetooth: may('--disableBluetooth'), stick: may('--disableAntDongleDetection') }
const { port } = await startDeviceService(undefined, radios)
console.log(`Server started at 127.0.0.1:${port}`)
// The application holds the other end as long as it lives.
process.stdin.resume().once('close', () => process.exit())
