/*
 * Wires up device control for the main process. `deviceHosts` binds the embedded device process
 * and the device layer. The layer is chosen from the programs found on disk, the platform and an
 * optional name, and it receives a table of host factories for every layer. `hosts` collects what
 * these factories need from the container and hands it to `deviceHostsOf`, which itself knows
 * nothing of the container. The disk check and the choice happen once, when the module is loaded.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { Container } from 'inversify'
import { MessageBus } from '../core/bus/message-bus'
import { config } from '../core/config'
import { NodeFileSystem } from '../core/files/node-file-system'
import { logger, type TaggedLogger, TaggedLoggerFactory } from '../core/logging/tagged-logger'
import { derived, given, type NamedToken, one, type Services } from '../core/services'
import { IDbConnection } from '../db/connection'
import type { NodeDbConnection } from '../db/node-connection'
import { app } from '../platform/main/app'
import { loadUsb } from './transports/ant/usb-stick'
import { AntStickHost, stickInChild, stickInProcess } from './transports/hosts/ant-stick-host'
import { MainBleChildHost } from './transports/hosts/ble-child-host'
import { deviceServiceProgram, EmbeddedDeviceProcess } from './transports/hosts/children/embedded-device-process'
import { deviceOptionsFor, embeddedServiceHost } from './transports/hosts/embedded-service-host'
import { MainDeviceLayer, type MakeDeviceHost } from './transports/hosts/main-device-layer'
import { MainNativeSession, sessionProgram } from './transports/hosts/native-session-host'
import { chooseDeviceLayer, DeviceLayer, type OutsidePrograms } from './transports/layer'
import { loadRadio } from './transports/radio'

const deviceService = deviceServiceProgram(app.folder)
/**
 * Lets a developer name a device layer through the environment. Release builds ignore the
 * variable.
 */
const named = config.isRelease ? undefined : process.env.GF_DEVICES

/** Paths of the optional programs that control devices, undefined for those that aren't installed. */
export function outsidePrograms(): OutsidePrograms {
  // A missing or empty path gives undefined without a look at the disk. Only existence is checked,
  // not whether the program can run.
  const ifThere = (path?: string) => (path && existsSync(path) ? path : undefined)
  return {
    [DeviceLayer.Websocket]: ifThere(deviceServiceProgram(app.folder)),
    [DeviceLayer.NativeSession]: ifThere(sessionProgram(app.folder)),
  }
}

/**
 * Everything the factories need, passed in as values so that the table can be built without a
 * container.
 */
interface HostNeeds {
  readonly bus: MessageBus
  readonly logger: (tag: string) => TaggedLogger
  readonly service: EmbeddedDeviceProcess
  /**
   * Taken from the signature of `embeddedServiceHost`, so the two can't drift apart.
   */
  readonly optionsFor: Parameters<typeof embeddedServiceHost>[1]
  /**
   * Parent folder of the Bluetooth recordings.
   */
  readonly dataDirectory: string
}

/**
 * Creates the programs that control trainers and sensors. There are several sets of them (device layers), and the
 * member's roles decide which one runs.
 */
export function deviceHostsOf({
  bus,
  logger,
  service,
  optionsFor,
  dataDirectory,
}: HostNeeds): Record<DeviceLayer, readonly MakeDeviceHost[]> {
  const bluetooth: MakeDeviceHost = (_, previousClosed) => new MainBleChildHost(bus, logger('MainBleChildHost'), previousClosed)
  // The outer call fixes what differs between layers: the log tag and how the stick is reached.
  // The inner function is the factory itself. Here `previousClosed` goes to the link, whereas the
  // Bluetooth and session hosts take it directly.
  const ant =
    (tag: string, link: typeof stickInChild): MakeDeviceHost =>
    (_, previousClosed) =>
      new AntStickHost(bus, logger(tag), config.antPlusNetworkKey, link(logger(tag), previousClosed))
  // A single host that stands alone in its layer, where V1 and V2 combine an ANT and a Bluetooth
  // host.
  const session: MakeDeviceHost = (_, previousClosed) => {
    // Recordings of Bluetooth traffic must be in the folder "ble-tapes", as the code that uploads them looks there.
    const files = { program: sessionProgram(app.folder), resources: app.folder, tapes: join(dataDirectory, 'ble-tapes') }
    return new MainNativeSession(bus, logger('MainNativeSession'), files, previousClosed)
  }
  // The record type demands an entry for each layer, so a new `DeviceLayer` doesn't compile until
  // it is added here. V1 and V2 share the Bluetooth factory and differ in whether the ANT stick is
  // used in this process or in a child. The radio and USB code for V1 is loaded inside a function,
  // so building the table doesn't load it.
  return {
    [DeviceLayer.Websocket]: [embeddedServiceHost(service, optionsFor)],
    [DeviceLayer.V1]: [
      ant(
        'MainUsbManager',
        stickInProcess(async () => loadUsb(await loadRadio())),
      ),
      bluetooth,
    ],
    [DeviceLayer.V2]: [ant('MainAntManager', stickInChild), bluetooth],
    [DeviceLayer.NativeSession]: [session],
  }
}

/**
 * The local `logger` returns a logger at once and hides the imported one, which the bindings below
 * use. The cast of `IDbConnection` only changes the type, so the container must hold a
 * `NodeDbConnection` under that token.
 */
function hosts(services: Services) {
  const logger = (tag: string) => services.get(TaggedLoggerFactory).makeTaggedLogger(tag)
  return deviceHostsOf({
    bus: services.get(MessageBus),
    logger,
    service: services.get(EmbeddedDeviceProcess),
    optionsFor: deviceOptionsFor(services.get(IDbConnection as NamedToken<NodeDbConnection>), logger('EmbeddedDeviceProcess')),
    dataDirectory: services.get(NodeFileSystem).getGlimmerFennDataPath(),
  })
}

/** Service bindings for the main process. */
export const deviceHosts = [
  one(EmbeddedDeviceProcess, [
    MessageBus,
    logger('EmbeddedDeviceProcess'),
    derived(NodeFileSystem, (files) => files.getGlimmerFennDataPath()),
    given(deviceService),
  ]),
  one(MainDeviceLayer, [
    given(chooseDeviceLayer(outsidePrograms(), process.platform, named)),
    derived(Container, hosts),
    MessageBus,
    logger('MainDeviceLayer'),
  ]),
]
