import { SystemInfoProvider } from '../../../core/system-info'
import type { Machine } from '../../../platform/machine'

export const dongleVendor = '2458'

/**
 * True when the computer needs a USB dongle for Bluetooth, which only happens on Windows: before build 15014 of Windows
 * 10 its own Bluetooth can't be used, and later the driver may be missing.
 */
export async function needsDongle({ computer, connections }: Pick<Machine, 'computer' | 'connections'>): Promise<boolean> {
  if (computer.platform !== 'win32') return false
  const [major = 0, , build = 0] = computer.release.split('.').map(Number)
  if (!(major >= 10 && build >= 15_014)) return true
  const ports = await connections.serialPorts().catch(() => [])
  return ports.some(({ vendorId }) => vendorId === dongleVendor) && !(await new SystemInfoProvider(computer).isWindows10BleActive())
}
