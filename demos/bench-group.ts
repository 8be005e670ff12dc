// How smoothly a full room runs in a window, compared with an empty page: ten others with readings, voices and pictures.
import { measurePage } from './shared/measured-page'

/** Of the frames that an empty page gets. */
const LEAST = 1 / 3

// Without a network they find each other on this computer only.
process.env.GF_CHROMIUM_FLAGS = '--use-fake-device-for-media-stream --use-fake-ui-for-media-stream --allow-loopback-in-peer-connection'
await measurePage('demos/group-page', 1080, ({ width, height, empty, full, pictures, voices }) => {
  const share = full / empty
  console.log(
    `Ten riders on ${width} × ${height} pixels: ${voices} are heard, and each shows ${pictures.toFixed(1)} pictures a second or more`,
  )
  console.log(`${full.toFixed(1)} of ${empty.toFixed(1)} frames a second = ${share.toFixed(2)} (at least ${LEAST.toFixed(2)})`)
  return share >= LEAST
})
