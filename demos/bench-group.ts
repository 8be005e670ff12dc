// Measures how smoothly a group ride with ten other riders runs in a window, with sensor readings, sound and video, compared with an empty
// page.
import { measurePage } from './shared/measured-page'

/** Minimum frame rate of the group ride, as a share of the frame rate of an empty page. */
const LEAST = 1 / 3

// Flags of the browser that simulate a camera and a microphone. The last one lets riders on this computer connect to each other without a
// network.
process.env.GF_CHROMIUM_FLAGS = '--use-fake-device-for-media-stream --use-fake-ui-for-media-stream --allow-loopback-in-peer-connection'
await measurePage('demos/group-page', 1080, ({ width, height, empty, full, pictures, voices }) => {
  const share = full / empty
  console.log(
    `Ten riders on ${width} × ${height} pixels: ${voices} are heard, and each shows ${pictures.toFixed(1)} pictures a second or more`,
  )
  console.log(`${full.toFixed(1)} of ${empty.toFixed(1)} frames a second = ${share.toFixed(2)} (at least ${LEAST.toFixed(2)})`)
  return share >= LEAST
})
