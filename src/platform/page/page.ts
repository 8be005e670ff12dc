import { Link } from '../link'
import { useMachine } from '../machine'
import { Channels, machineBase, type Programs, runProgram } from '../machine-base'
import type { FromPage, ToDatabase, ToPage } from '../node/calls'

/**
 * The main function of every page of the application. It connects the page to its Node process, and then loads the program for this kind of
 * window.
 */
export async function startPage(programs: Programs) {
  const channels = new Channels()
  const near: ToPage = { hear: channels.hear, ping: () => {} }
  const connected = connect()
  // Makes the promise a global variable, by which the main process notices that this page can't connect.
  Object.assign(globalThis, { connected })
  const socket = await connected
  const node = new Link<FromPage>((text) => socket.send(text), near)
  const encoder = new TextEncoder()
  const decoder = new TextDecoder()
  const database = new Link<ToDatabase>((text) => socket.send(encoder.encode(text)), {})
  socket.onmessage = ({ data }) => (typeof data === 'string' ? node.take(data) : database.take(decoder.decode(data)))
  socket.onclose = () => {
    for (const link of [node, database]) link.end('The machine is gone')
  }

  const { start, members } = await node.call('start')
  const main = {
    send: (channel: string, args: unknown[]) => node.tell('send', channel, args),
    invoke: (channel: string, args: unknown[]) => node.call('invoke', channel, args),
  }
  useMachine({ ...machineBase(start, channels, main), ...members, sqlite: (path) => database.call('sqlite', path) })
  await runProgram(programs, channels).finally(() => node.tell('loaded'))
}

async function connect() {
  // The page tells the number of its document when it connects. So an old page that is being replaced can't take the connection of the new
  // one.
  const document = window.document.querySelector<HTMLMetaElement>('meta[name=document]')?.content
  const answer = await fetch(`/machine/${document}`)
  if (!answer.ok) throw new Error('This page has no machine. Only pages that the application opened have one')
  const socket = new WebSocket(await answer.text())
  socket.binaryType = 'arraybuffer'
  await new Promise((resolve, reject) => {
    socket.onopen = resolve
    socket.onerror = () => reject(new Error('The machine refused the connection'))
  })
  return socket
}
