/** Encodes whole numbers as little-endian bytes, each with its length in bytes. A counter that exceeds its length begins again at 0. */
export function numbers(...fields: [length: number, value: number][]) {
  const bytes = Buffer.alloc(fields.reduce((sum, [length]) => sum + length, 0))
  let at = 0
  for (const [length, value] of fields) {
    const end = 2 ** (8 * length)
    at = bytes.writeUIntLE(((Math.round(value) % end) + end) % end, at, length)
  }
  return bytes
}
