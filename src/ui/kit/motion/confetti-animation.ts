import { colorPalette } from '../tokens'

/** Length of the confetti animation in frames, at 30 frames a second. */
const length = 90
const size = 1200
const centre = [size / 2, size / 2, 0]

const colors = [colorPalette.red5, colorPalette.yellow, colorPalette.green3, colorPalette.blue6, colorPalette.white]

const fixed = (value: unknown) => ({ a: 0, k: value })

/** A value of a Lottie animation that changes over time. It moves through `[frame, value]` pairs, fast at first. */
const moving = (...stops: [frame: number, value: number[]][]) => ({
  a: 1,
  k: stops.map(([t, s]) => ({ t, s, o: { x: [0.1], y: [0.6] }, i: { x: [0.6], y: [1] } })),
})

const fillOf = (hex: string) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255)

const transform = { p: fixed([0, 0]), a: fixed([0, 0]), s: fixed([100, 100]), r: fixed(0), o: fixed(100) }

const strip = { ty: 'rc', d: 1, s: fixed([22, 10]), p: fixed([0, 0]), r: fixed(2) }
const star = {
  ty: 'sr',
  sy: 1,
  d: 1,
  pt: fixed(5),
  p: fixed([0, 0]),
  r: fixed(0),
  ir: fixed(6),
  or: fixed(14),
  is: fixed(0),
  os: fixed(0),
}

/** One piece of confetti. It bursts away from the centre, then falls, turns and fades. */
function piece(index: number) {
  // Each piece of confetti is turned by the golden angle, which spreads any number of them evenly. The distance varies without a visible
  // pattern.
  const angle = index * 2.39996
  const reach = 120 + ((index * 97) % 260)
  const x = size / 2 + Math.cos(angle) * reach
  const y = size / 2 + Math.sin(angle) * reach
  const turn = (index % 2 ? 1 : -1) * (180 + ((index * 53) % 540))
  return {
    ty: 4,
    ind: index + 2,
    parent: 1,
    ip: 0,
    op: length,
    st: 0,
    ks: {
      p: moving([0, centre], [28, [x, y, 0]], [length, [x, y + 160, 0]]),
      r: moving([0, [0]], [length, [turn]]),
      o: moving([55, [100]], [length - 5, [0]]),
      a: fixed([0, 0, 0]),
      s: fixed([100, 100, 100]),
    },
    shapes: [
      {
        ty: 'gr',
        it: [
          index % 4 ? strip : star,
          { ty: 'fl', c: fixed(fillOf(colors[index % colors.length] as string)), o: fixed(100), r: 1 },
          { ty: 'tr', ...transform },
        ],
      },
    ],
  }
}

const enlarged = {
  ty: 3,
  ind: 1,
  ip: 0,
  op: length,
  st: 0,
  ks: { p: fixed(centre), a: fixed(centre), s: fixed([150, 150, 100]), r: fixed(0), o: fixed(0) },
}

/** An animation of a burst of confetti, in the Lottie format. */
export const confettiAnimation = {
  v: '5.7.0',
  fr: 30,
  ip: 0,
  op: length,
  w: size,
  h: size,
  assets: [],
  layers: [enlarged, ...Array.from({ length: 70 }, (_, index) => piece(index))],
}
