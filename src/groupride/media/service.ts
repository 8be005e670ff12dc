import { awaitWithTimeout, type Clock, systemClock } from '../../core/clock'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { SimpleEmitter } from '../../core/simple-emitter'
import type { Socket } from '../../sync/hub'
import { silenceLimit } from '../room-service/protocol'
import type { Description, MediaNews, MediaRequest, RemoteClient } from './protocol'

/** Bits per second for the video that is sent to each rider. Most homes can send ten of them at once. */
const pictureBitrate = 150_000
/** Milliseconds to search for this computer's network addresses (ICE candidates). Those found later are left out. */
const searchTime = 1000

/** Address of the service for sound and video, and how to open a connection to it. */
export interface MediaServiceAccess {
  readonly address: () => string
  readonly log: Pick<TaggedLogger, 'log'>
  readonly open?: (address: string) => Socket
  readonly clock?: Clock
}

export interface MediaServiceListener {
  /** Called when the service for sound and video has accepted this rider, with the riders who are there already. */
  onRegistered(others: RemoteClient[]): void
  onRemoteClient(client: RemoteClient): void
  /** Called when the connection to the service for sound and video is lost, but not after `unregister`. */
  onUnregistered(): void
}

type Kind = 'audio' | 'video'

/**
 * Connects riders by sound and video. The service only helps them to find each other: sound and video go directly between riders, even
 * while the service is unavailable. A rider who wants to see another sends an offer. Each direction has its own connection, so that
 * simultaneous offers don't conflict.
 */
export class MediaServiceClient {
  readonly id = crypto.randomUUID() as string
  #socket: Socket | undefined
  #stopWaiting = () => {}
  #iceServers: RTCIceServer[] = []
  readonly #own: Record<Kind, MediaStreamTrack | null> = { audio: null, video: null }
  /** Connections that send this rider's sound and video to others. */
  readonly #upstreams = new Map<string, { to: string; connection: RTCPeerConnection }>()
  readonly #downstreams = new Map<string, DownstreamConnection>()

  constructor(
    private readonly tag: string,
    private readonly listener: MediaServiceListener,
    private readonly access: MediaServiceAccess,
  ) {}

  /** Connects to the service for sound and video, and replaces an earlier connection. The listener gets the result. */
  register(token: string) {
    this.#disconnect()
    const { open = (address) => new WebSocket(address) } = this.access
    const socket: Socket = open(this.access.address())
    this.#socket = socket
    this.#expectMore()
    socket.onopen = () => this.#say({ ask: 'register', token, tag: this.tag })
    socket.onmessage = ({ data }) => {
      this.#expectMore()
      this.#hear(JSON.parse(data))
    }
    socket.onerror = () => {}
    socket.onclose = () => this.#lost()
  }

  /** Leaves the sound and video of the group ride and closes all connections to other riders. */
  unregister() {
    this.#say({ ask: 'leave' })
    this.#disconnect()
    for (const connection of this.#downstreams.values()) connection.close()
    for (const id of this.#upstreams.keys()) this.#endUpstream(id)
  }

  /** Sets the sound or video that all others receive. Null while the microphone or camera is off. */
  send(kind: Kind, track: MediaStreamTrack | null) {
    this.#own[kind] = track
    for (const { connection } of this.#upstreams.values()) {
      for (const { sender, receiver } of connection.getTransceivers()) if (receiver.track.kind === kind) void sender.replaceTrack(track)
    }
  }

  /** Opens a connection that receives another rider's sound and video. */
  openDownstream(clientId: string): DownstreamConnection {
    const ask = (description: Description) => this.#say({ ask: 'pass', to: clientId, description })
    const connection = new DownstreamConnection(clientId, this.#iceServers, ask, this.#clock)
    this.#downstreams.set(connection.id, connection)
    connection.states.subscribe((state) => hasEnded(state) && this.#downstreams.delete(connection.id))
    return connection
  }

  get #clock() {
    return this.access.clock ?? systemClock
  }

  #say(message: MediaRequest) {
    // `send` throws if the connection to the service is closed. The message isn't needed then.
    try {
      this.#socket?.send(JSON.stringify(message))
    } catch {}
  }

  #expectMore() {
    this.#stopWaiting()
    this.#stopWaiting = this.#clock.after(silenceLimit, () => this.#lost())
  }

  #disconnect() {
    const socket = this.#socket
    this.#socket = undefined
    this.#stopWaiting()
    if (!socket) return
    socket.onopen = socket.onmessage = socket.onclose = null
    socket.close()
  }

  #lost() {
    this.#disconnect()
    this.listener.onUnregistered()
  }

  #hear(message: MediaNews) {
    switch (message.tell) {
      case 'ping':
        return this.#say({ ask: 'pong' })
      case 'registered':
        this.#iceServers = message.iceServers
        return this.listener.onRegistered(message.others)
      case 'came':
        return this.listener.onRemoteClient(message.client)
      case 'left':
        for (const connection of this.#downstreams.values()) if (connection.clientId === message.clientId) connection.close()
        for (const [id, { to }] of this.#upstreams) if (to === message.clientId) this.#endUpstream(id)
        return
      case 'passed': {
        const { from, description } = message
        if (description.type === 'offer')
          return void this.#answer(from, description).catch((error) => this.access.log.log('A rider could not be connected:', error))
        const asked = this.#downstreams.get(description.connection)
        return asked?.clientId === from ? asked.accept(description) : undefined
      }
      case 'absent':
        return this.#downstreams.get(message.connection)?.close()
    }
  }

  async #answer(to: string, { connection: id, sdp }: Description) {
    if (this.#upstreams.has(id)) return
    const connection = new RTCPeerConnection({ iceServers: this.#iceServers })
    this.#upstreams.set(id, { to, connection })
    connection.onconnectionstatechange = () => connection.connectionState === 'failed' && this.#endUpstream(id)
    try {
      await connection.setRemoteDescription({ type: 'offer', sdp })
      for (const transceiver of connection.getTransceivers()) {
        transceiver.direction = 'sendonly'
        await transceiver.sender.replaceTrack(this.#own[transceiver.receiver.track.kind as Kind])
      }
      const answer = await describe(connection, await connection.createAnswer(), this.#clock)
      for (const { sender, receiver } of connection.getTransceivers()) {
        if (receiver.track.kind === 'video') await limitBitrate(sender)
      }
      this.#say({ ask: 'pass', to, description: { connection: id, type: 'answer', sdp: answer } })
    } catch (error) {
      this.#endUpstream(id)
      throw error
    }
  }

  #endUpstream(id: string) {
    this.#upstreams.get(id)?.connection.close()
    this.#upstreams.delete(id)
  }
}

/** Receives sound and video of another rider. */
export class DownstreamConnection {
  readonly id = crypto.randomUUID() as string
  readonly audio: MediaStream
  readonly video: MediaStream
  readonly #connection: RTCPeerConnection
  /** Tells how the connection to the other rider changes. The last state is "closed", or "failed" if it's worth trying a new connection. */
  readonly states = new SimpleEmitter<RTCPeerConnectionState>()
  readonly #stopWaiting: () => void
  #state: RTCPeerConnectionState = 'new'

  constructor(
    readonly clientId: string,
    iceServers: RTCIceServer[],
    ask: (offer: Description) => void,
    clock: Clock,
  ) {
    this.#connection = new RTCPeerConnection({ iceServers })
    const streamOf = (kind: Kind) => new MediaStream([this.#connection.addTransceiver(kind, { direction: 'recvonly' }).receiver.track])
    this.audio = streamOf('audio')
    this.video = streamOf('video')
    this.#connection.onconnectionstatechange = () => this.#enter(this.#connection.connectionState)
    this.#stopWaiting = clock.after(silenceLimit, () => this.#enter('failed'))
    this.#connection
      .createOffer()
      .then((offer) => describe(this.#connection, offer, clock))
      .then((sdp) => ask({ connection: this.id, type: 'offer', sdp }))
      .catch(() => this.#enter('failed'))
  }

  get state() {
    return this.#state
  }

  accept({ sdp }: Description) {
    this.#connection.setRemoteDescription({ type: 'answer', sdp }).catch(() => this.#enter('failed'))
  }

  close() {
    this.#enter('closed')
  }

  #enter(state: RTCPeerConnectionState) {
    if (hasEnded(this.#state) || state === this.#state) return
    this.#state = state
    if (state !== 'connecting') this.#stopWaiting()
    if (hasEnded(state)) this.#connection.close()
    this.states.emit(state)
  }
}

export const hasEnded = (state: RTCPeerConnectionState) => state === 'closed' || state === 'failed'

/**
 * Sets this side's description of a WebRTC connection (offer or answer), and returns it with the network addresses that were found in time.
 */
async function describe(connection: RTCPeerConnection, description: RTCSessionDescriptionInit, clock: Clock): Promise<string> {
  const found = new Promise<void>((resolve) => {
    connection.onicegatheringstatechange = () => connection.iceGatheringState === 'complete' && resolve()
  })
  await connection.setLocalDescription(description)
  if (connection.iceGatheringState !== 'complete') await awaitWithTimeout(found, searchTime, clock)
  return connection.localDescription!.sdp
}

async function limitBitrate(sender: RTCRtpSender) {
  const parameters = sender.getParameters()
  for (const encoding of parameters.encodings) encoding.maxBitrate = pictureBitrate
  await sender.setParameters(parameters)
}
