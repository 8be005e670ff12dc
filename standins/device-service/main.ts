// The application starts this program in place of the device service that releases contain, and with the same arguments.
import { startDeviceService } from './server'

const may = (argument: string) => !process.argv.includes(argument)
const radios = { bluetooth: may('--disableBluetooth'), stick: may('--disableAntDongleDetection') }
const { port } = await startDeviceService(undefined, radios)
console.log(`Server started at 127.0.0.1:${port}`)
// Exits with the application, which keeps the other end of standard input open as long as it runs.
process.stdin.resume().once('close', () => process.exit())
