import { computed, makeObservable } from 'mobx'
import type { AntConnector, BleConnector } from '../../contracts'
import type { DesktopDeviceService } from './device-service-client'

/**
 * Replaces the application's own search for devices while the embedded device service uses the radio. It finds no
 * devices, as the service reports them itself.
 */
abstract class StandByConnector {
  constructor(protected readonly service: Pick<DesktopDeviceService, 'bleAvailable' | 'antAvailable'>) {
    makeObservable(this, { isAvailable: computed })
  }

  abstract get isAvailable(): boolean
  async start() {}
  async suspend() {}
  async resume() {}
  async startSearch() {}
  async stopSearch() {}
  async removeDisconnectedLikeDevices() {}
}

export class EmbeddedServiceBleConnector extends StandByConnector implements BleConnector {
  readonly name = 'BLE'

  get isAvailable() {
    return this.service.bleAvailable
  }

  addReceivedAdvertisingDataForDeviceListener() {}
}

export class EmbeddedServiceAntConnector extends StandByConnector implements AntConnector {
  readonly name = 'ANT'

  get isAvailable() {
    return this.service.antAvailable
  }

  setDiscoveredANTDeviceListener() {}
  setDoLostDeviceDetection() {}
}
