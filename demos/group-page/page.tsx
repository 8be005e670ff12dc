// A page with a simulated group ride. `npm run bench:group` opens it and measures how smoothly it runs.
import { createRoot } from 'react-dom/client'
import { LiveSwitchClient } from '../../src/groupride/media/live-switch-client'
import { MediaServiceClient } from '../../src/groupride/media/service'
import { testService } from '../../src/groupride/media/test-service'
import { GroupMessageType } from '../../src/groupride/protocol'
import type { GroupRider } from '../../src/groupride/riders'
import { Stage } from '../../src/ui/kit/gallery/stage'
import { groupSceneRide, TestRoom } from '../../src/ui/player/group/test-room'
import { RideScreen } from '../../src/ui/player/test-screen'
import { framesWhile, nextFrame } from '../shared/frames'

const riders = 10
/** Milliseconds after which a rider sends the next power, cadence and heart rate. */
const readingTime = 800

async function measure() {
  const empty = await framesWhile()

  const size = { width: innerWidth, height: innerHeight }
  const room = new TestRoom({ riders, hasPictures: false, innerWidth, innerHeight })
  const others = room.all.all
  const { player, rideOn } = await groupSceneRide(60)
  createRoot(document.getElementById('root')!).render(
    <Stage>
      <RideScreen player={player} room={room} {...size} />
    </Stage>,
  )
  await connect(others)
  const shown = () =>
    [...document.querySelectorAll<HTMLVideoElement>('[data-testid=riderVideoCard] video')]
      .map((video) => video.getVideoPlaybackQuality().totalVideoFrames)
      .filter((frames) => frames > 0)
  const deadline = performance.now() + 60_000
  while (shown().length < riders) {
    if (performance.now() > deadline) throw new Error(`After a minute, only ${shown().length} riders are seen`)
    await nextFrame()
  }

  const before = { pictures: shown(), time: performance.now() }
  const heard = new Set<GroupRider>()
  let now = 0
  let read = 0
  let ridden = 0
  const full = await framesWhile((_, elapsed) => {
    room.time.pass(elapsed - now)
    now = elapsed
    for (; read < elapsed / readingTime; read++) for (const rider of others) tellReading(rider, read)
    for (; ridden < elapsed / 1000; ridden++) {
      rideOn(1)
      for (const rider of others) tellSecond(rider, 60 + ridden)
    }
    for (const rider of others) if (rider.audioGainLevel > 0) heard.add(rider)
  })
  const seconds = (performance.now() - before.time) / 1000
  const pictures = Math.min(...shown().map((count, index) => (count - before.pictures[index]!) / seconds))
  return { width: innerWidth, height: innerHeight, empty, full, pictures, voices: heard.size }
}

/**
 * Connects the member at this page to all other riders of the group by sound and video. Each of them sends as much data as in a real group
 * ride. The member receives all of that, and sends nothing.
 */
async function connect(others: GroupRider[]) {
  const { open } = testService()
  const access = { address: () => '', open, log: { log: console.error } }
  const captured = await navigator.mediaDevices.getUserMedia({ audio: true, video: { width: 320, height: 240, frameRate: 24 } })
  for (const rider of others) {
    const sender = new MediaServiceClient('{}', { onRegistered() {}, onRemoteClient() {}, onUnregistered() {} }, access)
    for (const track of captured.getTracks()) sender.send(track.kind as 'audio' | 'video', track.clone())
    sender.register(rider.username)
    rider.onEventFromThisRider({ code: GroupMessageType.CameraStatus, value: true })
  }
  const known = {
    riderConnectedToLiveSwitch: (username: string) => others.find((rider) => rider.username === username)!,
    riderDisconnectedFromLiveSwitch: () => undefined,
  }
  const member = new LiveSwitchClient(known, {
    log: { log: console.error, logWithoutIndexing() {} },
    members: { current: null },
    instanceId: { id: '' },
    online: { isOnline: true },
    systemInfo: { gitCommitHash: '', appVersion: '' },
    http: { get: async () => ({ data: 'member' }) as never },
    devices: { speakers: { activeId: undefined, volume: 1 } as never, audioTrack: null, videoTrack: null },
    connect: (tag, listener) => new MediaServiceClient(tag, listener, access),
  })
  await member.start({ id: 'room' })
}

function tellReading(rider: GroupRider, count: number) {
  const watts = 200 + (count % 10)
  rider.onEventFromThisRider({ code: GroupMessageType.Data, value: { c: 88, h: 140 + (count % 5), p: { t: 'w', v: watts }, sP: watts } })
}

function tellSecond(rider: GroupRider, t: number) {
  rider.onEventFromThisRider({ code: GroupMessageType.Tick, value: { t, tLP: 95, tRP: 95, tLW: 205, tRW: 205, tm: 0 } })
}

Object.assign(globalThis, { measure })
