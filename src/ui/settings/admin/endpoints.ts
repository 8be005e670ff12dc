import { action, makeObservable, observable, observableRef, runInAction } from 'mobx'
import { apiSlotUrl, isPort, isSlotKnown, WebSlot, webSlotOfApiUrl, webSlotUrl } from '../../../api/hosts'
import type { DesktopLinkProvider } from '../../../api/links'
import type { FileSystem } from '../../../core/files/file-system'
import { describeErrorMessage } from '../../../core/logging/errors'
import type { Notices } from '../../../planning/scheduling/calendar-writer'

const apiFile = 'endpoint.txt'

const numbered = (count: number, name: string, slot: string) =>
  Array.from({ length: count }, (_, at) => [`${name} ${at + 1}`, slot + String(at + 1).padStart(2, '0')] as const)

/** Servers of the web service to choose from. Some builds don't know the addresses of all of them. */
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
  /** The chosen server. Null if the stored address belongs to none of the options. */
  slot: WebSlot | null
  /** Port of a server on the administrator's own computer. */
  port: string
}

type Outcome = { saved: true; note?: string } | { saved: false; reason: string }

/** Stores which server of the web service the application uses from the next launch on. */
export class EndpointChoices {
  /** Stored address of the web service. Null if it's the usual one, which all members use. */
  apiAddress: string | null = null
  webSlot: WebSlot = WebSlot.Prod
  webAddress = ''
  /** What is selected in the form for the web service, and below for its web pages. It may not be saved yet. */
  api: Choice = { slot: WebSlot.Prod, port: '' }
  web: Choice = { slot: WebSlot.Prod, port: '' }

  constructor(
    private readonly files: Pick<FileSystem, 'read' | 'write' | 'exists' | 'delete'>,
    /**
     * Reads and stores the address of the web pages for the next launch. The window's links use another instance of this class, because
     * they have to keep the present address until then.
     */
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

  /** Whether the chosen address of the web pages is valid and new. An empty port stands for the default port of a local server. */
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
    // Reads the address of the web pages again. Unless one was chosen, it depends on the server of the web service.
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

  /** Shows the stored address of the web pages. */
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

/** Whether two addresses are the same URL. One may lack the "/" at its end if the file was written by hand. */
const areSame = (address: string, other: string | null) =>
  other !== null && URL.canParse(other) && new URL(address).href === new URL(other).href

function choiceOf(address: string | null): Choice {
  if (address === null) return { slot: WebSlot.Prod, port: '' }
  const slot = webSlotOfApiUrl(address)
  const port = URL.canParse(address) ? new URL(address).port : ''
  return areSame(apiSlotUrl(slot, port || '80'), address) ? { slot, port } : { slot: null, port: '' }
}
