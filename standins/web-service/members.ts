import { createHash, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import { MemberRole } from '../../src/enums/member'
import { ExternalService, ProviderAuthentication } from '../../src/enums/services'
import { newNumber } from './metrics'
import { field, Refusal, type Resources } from './resource'
import { firstLevels, newDocument } from './seeds/members'
import type { Row, Store } from './store'

/** Finds out which member has sent a request, by user name and password or by the session of a hosted page. */
export class Accounts {
  // Correct user names and passwords of earlier requests. They are remembered because checking a password takes tens of milliseconds on
  // purpose, and applications send theirs with every request.
  readonly #known = new Set<string>()

  constructor(
    private readonly store: Store,
    private readonly now: () => number,
  ) {}

  /** Creates or changes the member with this user name. `details` are fields of the member's profile. */
  save(username: string, details: object, password?: string) {
    if (password) this.store.saveAccount(username, hashed(password))
    const id = this.store.account(username)?.id
    if (!id) throw new Refusal(400, `There is no member "${username}" yet. A new one needs a "password"`)
    const before = this.store.one('member', id, id)
    const document = { ...newDocument(new Date(this.now()).toISOString()), ...before, ...details, id, username }
    if (!before) startLevels(this.store, id, document.signupDate)
    this.store.write('member', id, document)
  }

  /** Returns the member whose user name or e-mail address, and password, are in the request's Authorization header. */
  fromHeader(header: string | undefined): number | undefined {
    const token = header?.match(/^Basic\s+(\S+)\s*$/i)?.[1]
    const [, name, password] =
      Buffer.from(token ?? '', 'base64')
        .toString('latin1')
        .match(/^([^:]+):(.*)$/s) ?? []
    return this.store.accountsCalled(name ?? '').find((account) => this.#matches(password!, account.password))?.id
  }

  #matches(password: string, stored: string): boolean {
    const key = digest(`${stored}:${password}`)
    if (this.#known.has(key)) return true
    const isRight = matches(password, stored)
    if (isRight) this.#known.add(key)
    return isRight
  }

  openSession(member: number): string {
    const key = randomBytes(24).toString('base64url')
    this.store.addSession(digest(key), member)
    return key
  }

  fromSession(key: string | undefined): number | undefined {
    return key ? this.store.session(digest(key)) : undefined
  }
}

function startLevels(store: Store, member: number, date: string) {
  for (const level of firstLevels) {
    const { id: progressionId, progressionLevel, workoutRecordId } = store.write('progressionLevel', member, { ...level, changed: date })
    const entry = { progressionId, progressionLevel, workoutRecordId, keepScore: true, date }
    store.write('progressionLevelHistory', member, { id: newNumber(), ...entry })
  }
}

const digest = (text: string) => createHash('sha256').update(text).digest('hex')

function hashed(password: string, salt = randomBytes(16).toString('hex')): string {
  return `${salt}:${scryptSync(password, salt, 32).toString('hex')}`
}

function matches(password: string, stored: string): boolean {
  const [salt] = stored.split(':')
  return timingSafeEqual(Buffer.from(hashed(password, salt)), Buffer.from(stored))
}

/** Fields of the profile that only this service changes, not the member. */
const decidedHere = ['username', 'roles', 'connectedProviders', 'signupDate', 'hasCompletedRampTest', 'hasPlannedTraining'] as const
const staff: string[] = [MemberRole.Admin, MemberRole.Employee]
const changeTimes = ['updated', 'ftpUpdated', 'weightUpdated', 'dobAssertion'] as const

export function memberResources(store: Store, now: () => number): Resources {
  const document = (member: number) => store.one('member', member, member)!
  return {
    'GET v4/members': ({ member }) => document(member),

    'PUT v4/members': ({ member, body }) => {
      if (field(body, 'id') !== member) throw new Refusal(403, 'A member changes only their own profile')
      if (!Number.isInteger(body.wheelCircumference) || body.wheelCircumference < 900 || body.wheelCircumference > 3000)
        throw new Refusal(422, 'WheelCircumference must be a whole number of millimetres from 900 to 3000')
      const before = document(member)
      const next: Row = { ...before, ...body, lastAppContact: new Date(now()).toISOString() }
      for (const name of decidedHere) next[name] = before[name]
      for (const name of changeTimes) next[name] = next[name] && notLater(next[name], now(), name)
      if (next.ftp !== before.ftp) noteFtp(store, member, next)
      return store.keep('member', member, next)
    },

    // Roles that members may give themselves to try new features early. Roles for staff are ignored.
    'POST v1/earlyaccess': ({ member, body }) => {
      const before = document(member)
      const wanted = Object.entries(field(body, 'roles')).filter(([role]) => !staff.includes(role))
      const others = before.roles.filter((role: string) => !wanted.some(([name]) => name === role))
      const roles = [...others, ...wanted.filter(([, isWanted]) => isWanted).map(([role]) => role)]
      store.write('member', member, { ...before, roles })
    },
    'GET api/ride-sync': ({ member }) => {
      const connectedProviders: (keyof typeof ExternalService)[] = document(member).connectedProviders
      const connections = connectedProviders.map((name) => ({
        authenticationType: ProviderAuthentication.OAuth2,
        type: ExternalService[name],
      }))
      return { connectedProviders, mustAcceptGarminDisclaimer: false, connections }
    },
    // Announcements of new features for the member; there are none yet.
    'GET member-health/launch-surfaces': () => [],

    'GET v4/members/date': () => new Date(now()).toISOString(),
  }
}

/** Stores a new FTP of the member, with its source, such as an estimate by this service. */
export function changeFtp(store: Store, member: number, now: number, ftp: number, ftpSource: number) {
  const document: Row = { ...store.one('member', member, member)!, ftp, ftpSource, ftpUpdated: new Date(now).toISOString() }
  noteFtp(store, member, document)
  store.write('member', member, document)
}

function noteFtp(store: Store, member: number, { ftp, ftpSource }: Row) {
  store.write('fitnessThreshold', member, { id: newNumber(), value: ftp, source: ftpSource ?? 0 })
}

/**
 * Replaces a time in the future by the present, as the clock of the member's computer may be ahead. Otherwise no later change of the
 * profile would ever count as newer.
 */
function notLater(time: string, now: number, name: string): string {
  const sent = Date.parse(time)
  if (Number.isNaN(sent)) throw new Refusal(400, `"${name}" is no date: ${time}`)
  return new Date(Math.min(sent, now)).toISOString()
}
