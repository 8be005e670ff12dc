import { action, makeObservable, observable, observableRef, runInAction } from 'mobx'
import { apiSlotUrl, isPort, isSlotKnown, WebSlot, webSlotOfApiUrl, webSlotUrl } from '../../../api/hosts'
import type { DesktopLinkProvider } from '../../../api/links'
import type { FileSystem } from '../../../core/files/file-system'
import { describeErrorMessage } from '../../../core/logging/errors'
import type { Notices } from '../../../planning/scheduling/calendar-writer'

const apiFile = 'endpoint.txt'

const numbered = (count: number, name: string, slot: string) =>
  Array.from({ length: count }, (_, at) => [`${name} ${at + 1}`, slot + String(at + 1).padStart(2, '0')] as const)

/** Instances of the API. Builds know only some of the addresses. */
export const apiEndpointOptions = (
  [
    ['Prod', 'Prod'],
    ['AppGwTest', 'AppGwTest'],
    ...numbered(6, 'Dev', 'Dev'),
    ...numbered(10, 'Beta', 'Web'),
    ['Local Host', 'Local'],
  ] as const
)
  .map(([label, name]) => ({ label, value: WebSlot[name as keyof typeof WebSlot]! }))
  .filter(({ value }) => isSlotKnown(value, 'api'))

/** Instances of the web application. */
export const webSlotOptions = Object.entries(WebSlot)
  .map(([name, value]) => ({ label: name.replace('Web', 'Beta '), value }))
  .filter(({ value }) => isSlotKnown(value, 'web'))

interface Choice {
  /** The chosen instance. Null for an address that belongs to none of the options. */
  slot: WebSlot | null
  /** Port of a service on the administrator's own computer. */
  port: string
}

type Outcome = { saved: true; note?: string } | { saved: false; reason: string }

/** Switches the application to another instance of its web service from the next launch on. */
export class EndpointChoices {
  /** The stored address. Null while the members' usual service is used. */
  apiAddress: string | null = null
  webSlot: WebSlot = WebSlot.Prod
  webAddress = ''
  /** The choices in the form, which may not be saved yet. */
  api: Choice = { slot: WebSlot.Prod, port: '' }
  web: Choice = { slot: WebSlot.Prod, port: '' }

  constructor(
    private readonly files: Pick<FileSystem, 'read' | 'write' | 'exists' | 'delete'>,
    /** A separate provider, not the window's: pages get cookies only for the host that was set at the start. */
    private readonly links: Pick<DesktopLinkProvider, 'load' | 'setWebSlot' | 'webSlot' | 'webSlotPort' | 'webUrl'>,
    private readonly notices: Notices,
  ) {
    makeObservable<this, 'takeWeb'>(this, {
      apiAddress: observable,
      webSlot: observable,
      webAddress: observable,
      api: observableRef,
      web: observableRef,
      chooseApi: action,
      chooseWeb: action,
      takeWeb: action,
    })
  }

  async init(): Promise<void> {
    const stored = await this.files.read(apiFile).then(
      (text) => text.trim(),
      () => null,
    )
    runInAction(() => {
      this.apiAddress = stored
      this.api = choiceOf(stored)
    })
    await this.links.load()
    this.takeWeb()
  }

  chooseApi(slot: WebSlot, port = '') {
    this.api = { slot, port }
  }

  chooseWeb(slot: WebSlot, port = '') {
    this.web = { slot, port }
  }

  get canSaveApi(): boolean {
    const { slot, port } = this.api
    if (slot === null || (slot === WebSlot.Local && !isPort(port))) return false
    return slot === WebSlot.Prod ? this.apiAddress !== null : !areSame(apiSlotUrl(slot, port), this.apiAddress)
  }

  /** An empty port is valid: it stands for the default port of the developer's pages. */
  get canSaveWeb(): boolean {
    const { slot, port } = this.web
    if (slot === null || (slot === WebSlot.Local && port !== '' && !isPort(port))) return false
    return !areSame(webSlotUrl(slot, port), this.webAddress)
  }

  async saveApi(): Promise<void> {
    const { slot, port } = this.api
    if (this.canSaveApi) this.#tell('Endpoint', 'saved', await this.#storeApi(slot === WebSlot.Prod ? null : apiSlotUrl(slot!, port)))
  }

  async deleteApi(): Promise<void> {
    const outcome = await this.#storeApi(null)
    if (outcome.saved) this.chooseApi(WebSlot.Prod)
    this.#tell('Endpoint', 'deleted', outcome)
  }

  async saveWeb(): Promise<void> {
    const { slot, port } = this.web
    if (this.canSaveWeb) await this.#storeWeb('saved', slot!, port)
  }

  deleteWeb(): Promise<void> {
    return this.#storeWeb('deleted', WebSlot.Prod)
  }

  async #storeApi(address: string | null): Promise<Outcome> {
    try {
      if (address !== null) await this.files.write(apiFile, address)
      else if ((await this.files.exists(apiFile)) && !(await this.files.delete(apiFile)))
        return { saved: false, reason: `${apiFile} could not be removed.` }
    } catch (error) {
      console.error(`Error writing ${apiFile}:`, error)
      return { saved: false, reason: `${apiFile} could not be written: ${describeErrorMessage(error)}` }
    }
    runInAction(() => (this.apiAddress = address))
    // Reloads the links: unless they have an address of their own, the pages come from the same instance as the API.
    const isChanged = this.canSaveWeb
    await this.links.load()
    this.takeWeb(isChanged)
    return { saved: true }
  }

  async #storeWeb(what: 'saved' | 'deleted', slot: WebSlot, port?: string) {
    const outcome = await this.links.setWebSlot(slot, port)
    this.takeWeb()
    const notes = ['it takes effect on the next launch']
    if (outcome.saved) this.#tell('Web endpoint', what, { saved: true, note: [outcome.note ?? [], notes].flat().join('; ') })
    else this.#tell('Web endpoint', what, outcome)
  }

  /** Updates the view from the stored values. */
  private takeWeb(keepChoice = false) {
    const { webSlot, webSlotPort = '', webUrl } = this.links
    this.webSlot = webSlot
    this.webAddress = webUrl
    if (!keepChoice) this.web = { slot: webSlot, port: webSlotPort }
  }

  #tell(subject: string, what: 'saved' | 'deleted', outcome: Outcome) {
    const name = what === 'saved' ? 'create' : 'delete'
    const { hide: onClose } = this.notices
    if (outcome.saved) {
      const note = outcome.note ? ` — ${outcome.note}` : ''
      this.notices.show(`${name} success`, { type: 'success', text: `${subject} successfully ${what}${note}.`, onClose })
    } else this.notices.show(`${name} failed`, { type: 'error', text: `${subject} NOT ${what} — ${outcome.reason}`, onClose })
  }
}

/** Compares two addresses as URLs, since files written by hand may lack the "/" at the end. */
const areSame = (address: string, other: string | null) =>
  other !== null && URL.canParse(other) && new URL(address).href === new URL(other).href

function choiceOf(address: string | null): Choice {
  if (address === null) return { slot: WebSlot.Prod, port: '' }
  const slot = webSlotOfApiUrl(address)
  const port = URL.canParse(address) ? new URL(address).port : ''
  return areSame(apiSlotUrl(slot, port || '80'), address) ? { slot, port } : { slot: null, port: '' }
}
