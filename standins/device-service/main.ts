// Simulates a program that is a part of the application's releases and does all radio work. The application starts it with the same
// arguments as the real one.
import { startDeviceService } from './server'

const may = (argument: string) => !process.argv.includes(argument)
const radios = { bluetooth: may('--disableBluetooth'), stick: may('--disableAntDongleDetection') }
const { port } = await startDeviceService(undefined, radios)
console.log(`Server started at 127.0.0.1:${port}`)
// Exits when the application has ended, which keeps the other end of standard input open as long as it runs.
process.stdin.resume().once('close', () => process.exit())
