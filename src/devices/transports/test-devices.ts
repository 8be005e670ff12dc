import { expect, vi } from 'vitest'
import type { BlePeripheral } from '../contracts'
import type { ConnectionState } from '../states'

// Helpers for tests with simulated devices.

/** Waits until a device is found whose name begins with the given text. */
export const findDevice = <Device extends BlePeripheral>({ devices }: { readonly devices: ReadonlyMap<string, Device> }, name: string) =>
  vi.waitFor(() => {
    const device = [...devices.values()].find(({ advertisingName }) => advertisingName?.startsWith(name))
    expect(device).toBeDefined()
    return device!
  })

export const reaches = (device: BlePeripheral, state: ConnectionState) => expect.poll(() => device.connectionState).toBe(state)
