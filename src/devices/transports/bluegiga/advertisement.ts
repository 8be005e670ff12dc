import { uuidOf } from './link'

/** The bytes of a UUID by the kind of the list that it's in. */
const uuidLengths: Readonly<Record<number, number>> = { 2: 2, 3: 2, 4: 4, 5: 4, 6: 16, 7: 16 }
/** Shortened and complete. */
const names = [8, 9]

/** What a device says to everybody: pieces that begin with their length and their kind. One that is cut off is left out. */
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
