import { crc32, deflateSync } from 'node:zlib'
import { Answer, type Resources } from '../resource'

const tileSize = 256
const ground = [233, 236, 217] as const
const route = [218, 41, 28] as const

/**
 * Draws map tiles of an imaginary country, so that maps need no other service. Each zoom level shows the roads of the previous one, and
 * more.
 */
export const tileResources: Resources = {
  'GET app/map/{zoom}/{x}/{y}.svg': ({ path }) => {
    const [zoom, column, row] = [path.zoom, path.x, path.y].map(Number) as [number, number, number]
    const [across, down] = [0, 1].map((turned) => (level: number, style: string) => roads(zoom, column, row, level, turned === 1, style))
    const content = [
      `<rect width="${tileSize}" height="${tileSize}" fill="rgb(${ground})"/>`,
      ...woods(column, row),
      across!(zoom - 1, 'stroke="#9cc3d5" stroke-width="7"'),
      ...[across!, down!].flatMap((lines) => [
        lines(zoom + 1, 'stroke="#fff" stroke-width="2"'),
        lines(zoom, 'stroke="#d9c9a3" stroke-width="5"'),
        lines(zoom, 'stroke="#fff" stroke-width="3"'),
      ]),
    ]
    const size = `width="${tileSize}" height="${tileSize}" viewBox="0 0 ${tileSize} ${tileSize}" stroke-linecap="round"`
    const headers = { 'content-type': 'image/svg+xml', 'cache-control': 'max-age=604800' }
    return new Answer(`<svg xmlns="http://www.w3.org/2000/svg" ${size} fill="none">${content.join('')}</svg>`, { headers })
  },
}

/**
 * Draws the roads that appear at one zoom level of the map. There are twice as many as on the previous level, and they bend twice as often.
 */
function roads(zoom: number, column: number, row: number, level: number, isTurned: boolean, style: string): string {
  const scale = 2 ** (level - zoom)
  const [along, beside] = isTurned ? [row, column] : [column, row]
  const first = Math.floor(beside * scale) - 1
  const lines = Array.from({ length: Math.ceil(scale) + 3 }, (_, index) => {
    const number = first + index
    const points = Array.from({ length: 17 }, (_, step) => {
      const at = along + step / 16
      const bend = 0.2 * Math.sin(2 * Math.PI * (at * scale + number * 0.37))
      const [a, b] = [step * 16, ((number + 0.5 + bend) / scale - beside) * tileSize].map((value) => Math.round(value * 10) / 10)
      return isTurned ? `${b},${a}` : `${a},${b}`
    })
    return `<polyline points="${points.join(' ')}" ${style}/>`
  })
  return lines.join('')
}

/** Woods on this square of the map and on its neighbours, as some reach across the border. */
const woods = (column: number, row: number) =>
  [-1, 0, 1].flatMap((x) =>
    [-1, 0, 1].map((y) => {
      const chance = Math.abs(Math.sin((column + x) * 12.9898 + (row + y) * 78.233) * 43758.5453) % 1
      const [across, down] = [(x + chance) * tileSize, (y + ((chance * 7) % 1)) * tileSize].map(Math.round)
      return `<ellipse cx="${across}" cy="${down}" rx="${Math.round(30 + 70 * chance)}" ry="${Math.round(90 - 60 * chance)}" fill="#cfdcb4"/>`
    }),
  )

/** Draws the route of a ride or run as a PNG. */
export function routePicture(points: readonly { lat: number; lng: number }[], width: number, height: number): Buffer {
  const margin = 12
  const shrink = Math.cos((points[0]!.lat * Math.PI) / 180)
  const across = points.map(({ lng }) => lng * shrink)
  const down = points.map(({ lat }) => -lat)
  const left = Math.min(...across)
  const top = Math.min(...down)
  const wide = Math.max(...across) - left
  const high = Math.max(...down) - top
  const scale = Math.min((width - 2 * margin) / (wide || 1e-6), (height - 2 * margin) / (high || 1e-6))
  const place = (at: number) => ({
    x: (across[at]! - left - wide / 2) * scale + width / 2,
    y: (down[at]! - top - high / 2) * scale + height / 2,
  })

  /** For each pixel of the picture, how much of it the line of the route covers. */
  const covered = new Float32Array(width * height)
  const stride = Math.max(1, Math.floor(points.length / 400))
  for (let at = 0; at < points.length - 1; at += stride) {
    const a = place(at)
    const b = place(Math.min(at + stride, points.length - 1))
    const dx = b.x - a.x
    const dy = b.y - a.y
    for (let y = Math.floor(Math.min(a.y, b.y)) - 3; y <= Math.max(a.y, b.y) + 3; y++) {
      for (let x = Math.floor(Math.min(a.x, b.x)) - 3; x <= Math.max(a.x, b.x) + 3; x++) {
        const part = Math.max(0, Math.min(1, ((x - a.x) * dx + (y - a.y) * dy) / (dx * dx + dy * dy || 1)))
        const distance = Math.hypot(x - a.x - part * dx, y - a.y - part * dy)
        const pixel = y * width + x
        covered[pixel] = Math.max(covered[pixel]!, Math.min(1, 2 - distance))
      }
    }
  }
  // Each row of pixels in a PNG file begins with a number for its filter; 0 means no filter.
  const rows = Buffer.alloc(height * (1 + 3 * width))
  for (const [pixel, part] of covered.entries()) {
    const start = Math.floor(pixel / width) + 1 + 3 * pixel
    for (const [at, value] of ground.entries()) rows[start + at] = value + (route[at]! - value) * part
  }
  return png(width, height, rows)
}

function png(width: number, height: number, rows: Buffer): Buffer {
  const chunk = (type: string, content: Buffer) => {
    const body = Buffer.concat([Buffer.from(type), content])
    const length = Buffer.alloc(4)
    const check = Buffer.alloc(4)
    length.writeUInt32BE(content.length)
    check.writeUInt32BE(crc32(body))
    return Buffer.concat([length, body, check])
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  // Header of the PNG file: 8 bits for each colour, and type 2, which means red, green and blue.
  header.set([8, 2], 8)
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  return Buffer.concat([signature, chunk('IHDR', header), chunk('IDAT', deflateSync(rows)), chunk('IEND', Buffer.alloc(0))])
}
