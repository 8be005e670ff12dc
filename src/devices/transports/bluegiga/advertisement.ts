import { uuidOf } from './link'

/** When a device advertises its services: the length of each UUID in bytes, by the type number of the list that contains it. */
const uuidLengths: Readonly<Record<number, number>> = { 2: 2, 3: 2, 4: 4, 5: 4, 6: 16, 7: 16 }
/** Type numbers of the device's name in an advertisement: shortened and complete. */
const names = [8, 9]

/**
 * Decodes the data with which a Bluetooth device advertises itself. It consists of parts that begin with their length
 * and type; a part that was cut off is ignored.
 */
export function readAdvertisement(data: Uint8Array): { name?: string; serviceUuids: string[] } {
  const serviceUuids: string[] = []
  let name: string | undefined
  for (let at = 0, end: number; at < data.length; at = end) {
    end = at + 1 + data[at]!
    if (end === at + 1 || end > data.length) continue
    const kind = data[at + 1]!
    const piece = data.subarray(at + 2, end)
    if (names.includes(kind)) name = new TextDecoder().decode(piece)
    const length = uuidLengths[kind] ?? Number.POSITIVE_INFINITY
    for (let i = 0; i + length <= piece.length; i += length) serviceUuids.push(uuidOf(piece.subarray(i, i + length)))
  }
  return { name, serviceUuids }
}
