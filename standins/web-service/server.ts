import { createServer, type Server } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { WebMessageName } from '../../src/enums/services'
import { Adaptations } from './adaptations'
import { coachingResources } from './coaching'
import { collectionResources } from './collections'
import { answerRequests } from './exchange'
import { ftpResources } from './ftp-estimates'
import { groupResources } from './groups'
import { Hub, type HubMessage } from './hub'
import { MediaChannels, mediaPath } from './media'
import { Accounts, memberResources } from './members'
import { packageResources } from './packages'
import { tileResources } from './pages/maps'
import { pictureResources } from './pages/pictures'
import { signInResources } from './pages/sign-in'
import { trainingResources } from './pages/training'
import { planningResources } from './planning'
import { planResources } from './plans'
import { asWritten, field, Refusal, type Resources, readQuery } from './resource'
import { Rides } from './rides'
import { Rooms, stationAt } from './rooms'
import { publishCatalogue } from './seeds/catalogue'
import { demoMember } from './seeds/members'
import { type PastRides, startTraining } from './seeds/rides'
import { siteResources } from './site-files'
import { everybody, Store } from './store'
import { changed, type SwitchChange } from './switches'
import { uploadResources } from './uploads'

export interface WebServiceOptions {
  /** Port on which the service listens; any free one when it's absent or 0. */
  port?: number
  /** Folder for the service's database. Without it all data are lost when the service ends. */
  data?: string
  /** Key and certificate for HTTPS. */
  secure?: { key: Buffer; cert: Buffer }
  switches?: SwitchChange
  /** Gives the demo member past rides, and a plan for the coming weeks. */
  rides?: PastRides
  /** Adds workouts that applications don't contain yet, so that they have something to download. */
  newWorkouts?: boolean
  /** Folder with installers and updates. */
  packages?: string
  /** Called with a line of text for each request. */
  log?: (line: string) => void
  /** Called with a line of text for each message that riders in a room exchange. */
  roomEvents?: (line: string) => void
  now?: () => number
}

export interface WebService {
  /** Address of the web service and its pages, without a slash at the end. */
  readonly url: string
  set(change: SwitchChange): void
  /** Creates or changes a member. `details` are fields of the member's profile. */
  member(username: string, details: object, password?: string): void
  /** Sends a message to the member's applications and hosted pages. Returns the number of connections that got it. */
  send(username: string, message: HubMessage): number
  close(): Promise<void>
}

export async function startWebService({ port = 0, data, secure, log = () => {}, ...options }: WebServiceOptions = {}): Promise<WebService> {
  let switches = changed(undefined, options.switches ?? {})
  const now = () => (options.now ?? Date.now)() + switches.clock * 1000
  const store = new Store(data, now)
  const accounts = new Accounts(store, now)
  const hub = new Hub(now)
  const rooms = new Rooms(options.roomEvents)
  const media = new MediaChannels(log)
  const rides = new Rides(
    store,
    () => switches,
    (member, name, params) => hub.send(member, { name, params }),
  )
  const adaptations = new Adaptations(store, () => switches, now)
  publishCatalogue(store, options.newWorkouts)
  if (!store.account(demoMember.username)) {
    const { username, details, dates, password } = demoMember
    accounts.save(username, { ...details, ...dates }, password)
    if (options.rides) startTraining(store, store.account(username)!.id, now, options.rides)
  }

  const service = {
    url: '',
    set(change: SwitchChange) {
      switches = changed(switches, change)
      if (switches.offline) for (const connections of [hub, rooms, media]) connections.drop()
      if (change.scene === undefined) return
      for (const member of adaptations.begin(switches.scene)) hub.send(member, { name: WebMessageName.PlannedActivityFlushForwardComplete })
    },
    member: (username: string, details: object, password?: string) => accounts.save(username, details, password),
    send(username: string, message: HubMessage) {
      const account = store.account(username)
      if (!account) throw new Refusal(404, `There is no member "${username}"`)
      return hub.send(account.id, message)
    },
    async close() {
      rides.close()
      hub.close()
      rooms.close()
      media.close()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
      store.close()
    },
  }

  const control: Resources = {
    'GET standin/switches': () => asWritten(switches),
    'PUT standin/switches': ({ body }) => {
      service.set(body)
      return asWritten(switches)
    },
    'POST standin/members': ({ body: { password, ...details } }) => service.member(field(details, 'username'), details, password),
    'POST standin/hub': ({ body: { username = demoMember.username, ...message } }) => {
      field(message, 'name')
      return asWritten({ connections: service.send(username, message) })
    },
    // Changes a setting of the service that applies to all members. `GET v1/settings` returns these settings.
    'PUT standin/settings': ({ body }) => asWritten(store.write('setting', everybody, { ...body, id: field(body, 'id') })),
    'POST standin/rooms': ({ body }) => asWritten({ cutOff: rooms.cutOff(field(body, 'username')) }),
  }
  const hubPath = '/v1/signalr/hub'
  const hubResources: Resources = {
    'POST v1/signalr/negotiate': ({ member }) =>
      asWritten({ url: service.url.replace('http', 'ws') + hubPath, accessToken: hub.negotiate(member) }),
    'POST v1/signalr/test': ({ member, body }) => void hub.send(member, body, 'test'),
  }

  const listener = answerRequests({
    open: {
      'GET v1/ping': () => undefined,
      'POST crash-reports/entries': () => undefined,
      ...signInResources(accounts),
      ...siteResources,
      ...tileResources,
      ...(options.packages ? packageResources(options.packages) : {}),
      ...control,
    },
    resources: {
      ...memberResources(store, now),
      ...collectionResources(store, () => switches, now),
      ...rides.resources(),
      ...planningResources(store, now),
      ...planResources(store, now),
      ...adaptations.resources(),
      ...coachingResources(store, () => switches, now),
      ...ftpResources(store, () => switches, now),
      ...groupResources(store, media),
      ...pictureResources(store),
      ...trainingResources(store, now),
      ...uploadResources(store),
      ...hubResources,
    },
    accounts,
    store,
    switches: () => switches,
    now,
    log,
    changed: (member, path, isFromPage) => {
      const isPlan = /\/(planbuilder|plannedactivitygroups)\b/.test(path)
      const isOnCalendar = /\/(plannedactivit|calendar)/.test(path)
      if (isFromPage && isPlan) hub.send(member, { name: WebMessageName.PlannedActivityFlushForwardComplete })
      // Tells applications that the calendar has changed, unless a hosted page has changed it: applications would only pass the message on
      // to that page.
      else if (!isFromPage && isOnCalendar) hub.send(member, { name: WebMessageName.PlannedActivityUpdated })
    },
  })
  const server: Server = secure ? createSecureServer(secure, listener) : createServer(listener)
  // Milliseconds until an unused connection is closed. The default is 5 seconds. On a busy computer a test may stand still for longer, and
  // its next request would get no answer, as its connection is just being closed.
  server.keepAliveTimeout = 120_000
  server.on('upgrade', (request, socket, head) => {
    const [path = '', query = ''] = request.url!.split('?')
    const station = stationAt(path)
    if (switches.offline || (station && station === switches.blocked)) socket.destroy()
    else if (station) rooms.connect(request, socket, head, station, query)
    else if (path === mediaPath) media.connect(request, socket, head)
    else if (path !== hubPath) socket.destroy()
    else hub.connect(request, socket, head, readQuery(query).access_token ?? request.headers.authorization?.replace(/^Bearer /, ''))
  })
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(port, '127.0.0.1', resolve)).catch(async (error) => {
    await service.close()
    throw error
  })
  service.url = `http${secure ? 's' : ''}://127.0.0.1:${(server.address() as AddressInfo).port}`
  return service
}
