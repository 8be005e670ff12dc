/** Messages to the main process from the script that runs first in a web page. */
export type FromBridgePage =
  | { channel: 'gf-bridge-connect'; request: unknown }
  | { channel: 'gf-bridge-frame'; port: number; frame: unknown }
  | { channel: 'gf-bridge-closed'; port: number }

/** Messages from the main process to the script that runs first in a web page. They are sent as JSON. */
export type ToBridgePage = { port: number } & ({ nonce: string } | { frame: object } | { isClosed: true })

/**
 * Script that defines `gfBridge`, by which a web page connects to the main process. It runs before the page's own scripts and gets the
 * function `post` from the window. The page gets a real `MessagePort`, whose messages are passed on as JSON.
 */
export const bridgeScript = `
  const ports = new Map()
  const told = (text) => {
    const { port: number, nonce, frame, isClosed } = JSON.parse(text)
    if (nonce !== undefined) {
      const { port1, port2 } = new MessageChannel()
      ports.set(number, port1)
      port1.onmessage = ({ data }) => post({ channel: 'gf-bridge-frame', port: number, frame: data })
      port1.onclose = () => ports.delete(number) && post({ channel: 'gf-bridge-closed', port: number })
      window.postMessage({ gfBridgePort: nonce }, location.origin, [port2])
    }
    if (frame) ports.get(number)?.postMessage(frame)
    if (isClosed) {
      ports.get(number)?.close()
      ports.delete(number)
    }
  }
  Object.defineProperty(globalThis, 'glimmerFennTold', { value: told })
  const connect = ({ nonce, protocols }) => post({ channel: 'gf-bridge-connect', request: { nonce, protocols } })
  Object.defineProperty(globalThis, 'gfBridge', { value: Object.freeze({ connect }) })
`
