import { lookup } from 'node:dns/promises'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { DateTime } from 'luxon'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import type { FileSystem } from '../core/files/file-system'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { GlobalSettingRepository } from '../members/global-settings'
import { replaceFile } from '../platform/node/files'
import type { DesktopLinkProvider } from './links'

const videos = ['RampTestHowTo', '8MinuteFTPHowTo', '20MinuteFTPHowTo']

/** Downloads the videos that explain the FTP tests, when the sync worker asks for it. Runs in the main process only. */
export class MediaSyncService {
  #running?: Promise<void>

  constructor(
    private readonly messageBus: MessageBus,
    private readonly links: Pick<DesktopLinkProvider, 'webUrl' | 'load'>,
    private readonly files: FileSystem,
    /** Stores when each video was last changed, under the name of its file. */
    private readonly settings: GlobalSettingRepository,
    private readonly log: TaggedLogger,
  ) {}

  init() {
    this.messageBus.subscribe(MessageType.SyncMedia, () => void this.execute())
  }

  /** Downloads missing and outdated videos. Never throws; videos that fail are tried again at the next call. */
  execute(): Promise<void> {
    this.#running ??= this.#execute().finally(() => (this.#running = undefined))
    return this.#running
  }

  async #execute() {
    // Read the web application's address again, because an administrator may have changed it.
    await this.links.load()
    const reason = await lookup(new URL(this.links.webUrl).hostname).catch((error) => error.code)
    if (reason === 'ENOTFOUND') return
    for (const name of videos) await this.#update(`${name}.mp4`).catch((error) => this.log.log('execute', error))
  }

  async #update(name: string) {
    const id = `Media/${name}`
    const known = (await this.files.exists(id)) ? (await this.settings.find(id))?.value : undefined
    const address = `${this.links.webUrl}/media/${name}`
    const answer = await fetch(address, { headers: known ? { 'If-Modified-Since': new Date(known).toUTCString() } : {} })
    if (answer.status === 304) return
    if (!answer.ok || !answer.body) throw new Error(`${address} was answered with the status ${answer.status}`)
    const path = await this.files.resolve(id)
    await mkdir(dirname(path), { recursive: true })
    const { body } = answer
    await replaceFile(path, `${path}.new`, (beside) => writeFile(beside, body, { flush: true }))
    const changed = new Date(answer.headers.get('last-modified') ?? Date.now())
    await this.settings.save({ id, value: changed.toISOString(), updated: DateTime.utc() })
  }
}
