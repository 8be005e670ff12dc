import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import { deviceEnvironment } from '../../standins/device-environment'
import { startSimulation } from '../../standins/devices/server'
import type { WebService } from '../../standins/web-service/server'
import { clientOf } from '../../standins/web-service/test-client'
import { TestApp } from '../../tests/app'

// Steps of a group ride with several running applications, for a demo and a test.

/** Global object of the main window's page from which its services can be got by name, such as the one for the member's profile. */
declare const services: { get(name: symbol): any }

/** Riders of the group. Each one's camera shows a single colour: `yuv` is that colour as a camera encodes it, and `color` is its name. */
export const groupRiders = [
  { username: 'anna', firstName: 'Anna', ftp: 190, yuv: [81, 90, 240], color: 'red' },
  { username: 'ben', firstName: 'Ben', ftp: 250, yuv: [145, 54, 34], color: 'green' },
  { username: 'clara', firstName: 'Clara', ftp: 220, yuv: [41, 240, 110], color: 'blue' },
] as const

export type GroupRiderName = (typeof groupRiders)[number]['username']

const password = 'ride-on'

/** Starts an application for this rider of the group, with a trainer, a camera and a data folder of its own. */
export async function openGroupRider(service: WebService, username: GroupRiderName) {
  const { firstName, ftp, yuv, color } = groupRiders.find((rider) => rider.username === username)!
  service.member(username, { firstName, ftp, dateOfBirth: '1990-02-03T00:00:00.000Z' }, password)
  const devices = await startSimulation()
  const app = new TestApp(service)
  const camera = join(app.folder, 'camera.y4m')
  writeFileSync(camera, pictureOf(yuv))
  // Flags of the browser that simulate a camera. The last one lets the applications on this computer connect to each other without a
  // network.
  const flags = ['use-fake-device-for-media-stream', `use-file-for-fake-video-capture=${camera}`, 'allow-loopback-in-peer-connection']
  const GF_CHROMIUM_FLAGS = flags.map((flag) => `--${flag}`).join(' ')
  Object.assign(app.env, deviceEnvironment('dist/node', devices.port), { GF_CHROMIUM_FLAGS })
  async function end() {
    await app.kill()
    await app.dispose()
    await devices.close()
  }
  try {
    await app.start()
    await app.logIn({ username, password })
    const main = await app.main()
    // The timeout for actions on the page is long, as several applications at once are slow.
    main.setDefaultTimeout(60_000)
    await main.evaluate(endTour)
    for (let tries = 0; tries < 120 && !(await main.evaluate(isReady)); tries++) await wait(500)
    return { username, firstName, color, app, main, devices, end }
  } catch (error) {
    await end()
    throw error
  }
}

export type OpenGroupRider = Awaited<ReturnType<typeof openGroupRider>>

/** Opens a room in which members ride this workout together. Returns the code with which others can join. */
export async function createWorkout(service: WebService, username: GroupRiderName, workoutId: number): Promise<string> {
  return (await clientOf(service, username, password)('PUT v1/groupworkouts', { workoutId })).body.id
}

/** Joins a group ride like a member who follows a link that contains the room's code. */
export async function joinWorkout({ app, main }: OpenGroupRider, code: string) {
  await once(app.spawn(`glimmerfenn://join-group-workout/${code}`), 'exit')
  await main.getByTestId('groupWorkoutActionsVideoButton').waitFor()
}

export async function turnCameraOn(main: Page) {
  await main.getByTestId('videoOff').click()
  await main.getByTestId('videoOn').waitFor()
}

/** Runs in the main window's page: ends the introduction for new members, which would cover the group's room. */
const endTour = () => services.get(Symbol.for('MemberService')).deprecatedUpdateNonSyncedMemberSetting('hideGroupWorkoutGuide', true)

/**
 * Runs in the main window's page: connects all devices. Returns whether a ride can start at once, which needs a trainer and the first
 * synchronisation.
 */
export function isReady(): boolean {
  const connector = services.get(Symbol.for('DeviceConnector'))
  const { discoveredDevices: devices } = services.get(Symbol.for('DeviceDiscoveryModel'))
  for (const device of devices) if (!device.stateShowsUserIntentToConnect) void connector.userWantsDeviceConnected(device)
  const hasTrainer = devices.some(({ isConnected, isTrainer }: any) => isConnected && isTrainer)
  return hasTrainer && services.get(Symbol.for('MemberService')).memberSettingService.value('isInitialFullSyncComplete') === true
}

/** The file for a simulated camera of the browser: a video with a single picture of this colour. */
function pictureOf(yuv: readonly number[]): Buffer {
  const width = 320
  const height = 240
  const planes = yuv.map((value, at) => Buffer.alloc((width * height) / (at ? 4 : 1), value))
  const frame = [Buffer.from('FRAME\n'), ...planes]
  return Buffer.concat([Buffer.from(`YUV4MPEG2 W${width} H${height} F15:1 Ip A1:1 C420jpeg\n`), ...frame, ...frame])
}
