import { Container } from 'inversify'
import { MessageBus } from '../core/bus/message-bus'
import { config } from '../core/config'
import { NodeFileSystem } from '../core/files/node-file-system'
import { logger, TaggedLoggerFactory } from '../core/logging/tagged-logger'
import { derived, given, type NamedToken, one, type Services } from '../core/services'
import { IDbConnection } from '../db/connection'
import type { NodeDbConnection } from '../db/node-connection'
import { app } from '../platform/app'
import { loadUsb } from './transports/ant/usb-stick'
import { AntStickHost, stickInChild, stickInProcess } from './transports/hosts/ant-stick-host'
import { MainBleChildHost } from './transports/hosts/ble-child-host'
import { deviceServiceProgram, EmbeddedDeviceProcess } from './transports/hosts/children/embedded-device-process'
import { deviceOptionsFor, embeddedServiceHost } from './transports/hosts/embedded-service-host'
import { MainDeviceLayer, type MakeDeviceHost } from './transports/hosts/main-device-layer'
import { chooseDeviceLayer, DeviceLayer } from './transports/layer'
import { loadRadio } from './transports/radio'

const deviceService = deviceServiceProgram(app.folder)
const named = config.isRelease ? undefined : process.env.GF_DEVICES

/** Which programs serve a member's devices in each layer. */
function hostsOf(services: Services): Record<DeviceLayer, readonly MakeDeviceHost[]> {
  const optionsFor = deviceOptionsFor(services.get(IDbConnection as NamedToken<NodeDbConnection>))
  const bus = services.get(MessageBus)
  const logger = (tag: string) => services.get(TaggedLoggerFactory).makeTaggedLogger(tag)
  const bluetooth: MakeDeviceHost = (_, previousClosed) => new MainBleChildHost(bus, logger('MainBleChildHost'), previousClosed)
  const ant =
    (tag: string, link: typeof stickInChild): MakeDeviceHost =>
    (_, previousClosed) =>
      new AntStickHost(bus, logger(tag), config.antPlusNetworkKey, link(logger(tag), previousClosed))
  return {
    [DeviceLayer.Websocket]: [embeddedServiceHost(services.get(EmbeddedDeviceProcess), optionsFor)],
    [DeviceLayer.V1]: [
      ant(
        'MainUsbManager',
        stickInProcess(async () => loadUsb(await loadRadio())),
      ),
      bluetooth,
    ],
    [DeviceLayer.V2]: [ant('MainAntManager', stickInChild), bluetooth],
    [DeviceLayer.NativeSession]: [],
  }
}

/** For the main process. */
export const deviceHosts = [
  one(EmbeddedDeviceProcess, [
    MessageBus,
    logger('EmbeddedDeviceProcess'),
    derived(NodeFileSystem, (files) => files.getGlimmerFennDataPath()),
    given(deviceService),
  ]),
  one(MainDeviceLayer, [
    given(chooseDeviceLayer({ [DeviceLayer.Websocket]: deviceService }, process.platform, named)),
    derived(Container, hostsOf),
    MessageBus,
    logger('MainDeviceLayer'),
  ]),
]
