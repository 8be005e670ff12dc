import { makeObservable, observable, runInAction } from 'mobx'
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { Computer } from '../../platform/node/computer'
import type { Files } from '../../platform/node/files'

/** Tells screens whether the workout designer, a separate program, is installed on this computer, and starts it. */
export class RidesmithStore {
  exists = false

  constructor(private readonly messageBus: MessageBus) {
    makeObservable(this, { exists: observable })
  }

  init() {
    this.messageBus.subscribe(MessageType.RidesmithExists, ({ exists }) => runInAction(() => (this.exists = exists)))
    this.refreshExists()
  }

  refreshExists = () => void this.messageBus.publish({ type: MessageType.RidesmithCheck })

  startRidesmith = () => void this.messageBus.publish({ type: MessageType.OpenRidesmith })
}

/** Finds and starts the workout designer on one operating system. */
export interface RidesmithReader {
  /** Prepares the search for the workout designer. If this fails, it counts as not installed. */
  init(): Promise<void>
  /** Folder of the workout designer, with a separator at its end. Undefined if it isn't installed. */
  getRidesmithPath(): Promise<string | undefined>
  openRidesmith(path?: string): Promise<void>
}

/** Looks for the workout designer once and tells all windows whether it's installed. */
export class RidesmithService {
  #path: string | undefined

  constructor(
    private readonly reader: RidesmithReader,
    private readonly messageBus: MessageBus,
    private readonly log: TaggedLogger,
  ) {}

  /** Looks for the workout designer. Never rejects. If the system can't list its programs, the windows are told nothing. */
  async init() {
    const { reader, messageBus, log } = this
    try {
      await reader.init()
    } catch (error) {
      log.logWithoutIndexing("The workout designer can't be looked for.", describeError(error))
      return
    }
    messageBus.subscribe(MessageType.RidesmithCheck, this.publishRidesmithExists)
    messageBus.subscribe(MessageType.OpenRidesmith, () => {
      reader.openRidesmith(this.#path).catch((error) => log.logWithIndexing("The workout designer didn't start.", describeError(error)))
    })
    try {
      this.#path = await reader.getRidesmithPath()
    } catch (error) {
      log.logWithIndexing('The search for the workout designer failed.', describeError(error))
    }
    this.publishRidesmithExists()
  }

  readonly publishRidesmithExists = () => void this.messageBus.publish({ type: MessageType.RidesmithExists, exists: !!this.#path })
}

/** Finds the workout designer on Windows, in the registry's list of installed programs. */
export class RegistryReader implements RidesmithReader {
  is64BitOS = true

  constructor(private readonly computer: Pick<Computer, 'registryText' | 'startProgram'>) {}

  async init() {
    const keys = registryKeys(await this.computer.registryText('software'))
    this.is64BitOS = keys.some(({ path }) => path.toLowerCase().includes('wow6432node'))
  }

  async getRidesmithPath() {
    const text = await this.computer.registryText(this.is64BitOS ? 'installed32BitPrograms' : 'installedPrograms')
    return registryKeys(text)
      .filter(({ path, values }) => isProgram.test(path) && values.some(isRidesmithsName))
      .flatMap(({ values }) => values.find(({ name }) => name.includes('installlocation')) ?? [])[0]?.text
  }

  async openRidesmith(path = '') {
    // Starts only the workout designer's own file, and only from a local folder, since any installer can write into the registry.
    if (localFolder.test(path)) await this.computer.startProgram(`${path}Ridesmith.exe`)
  }
}

/** Matches the registry key of a program, but not the keys below it, which belong to its installer. */
const isProgram = /\\CurrentVersion\\Uninstall\\[^\\]+$/i
const localFolder = /^[a-z]:\\([^\\/:*?"<>|]+\\)*$/i

interface RegistryValue {
  /** Name of the registry value in lower case. */
  name: string
  text: string
}

const isRidesmithsName = ({ name, text }: RegistryValue) => name.includes('displayname') && text.toLowerCase().includes('ridesmith')

/** Parses the output of `reg query`: the path of each key, followed by a line for each value, with four spaces before each column. */
function registryKeys(printed: string) {
  const keys: { path: string; values: RegistryValue[] }[] = []
  for (const line of printed.split(/\r?\n/)) {
    const [, name, text = ''] = /^ {4}(.*?) {4}REG_\w+(?: {4}(.*))?$/.exec(line) ?? []
    if (line.startsWith('HKEY_')) keys.push({ path: line, values: [] })
    else if (name !== undefined) keys.at(-1)?.values.push({ name: name.toLowerCase(), text })
  }
  return keys
}

const applications = '/Applications/'
const bundle = 'Ridesmith.app'

/** Finds the designer on macOS. */
export class ApplicationFolderReader implements RidesmithReader {
  constructor(
    private readonly files: Pick<Files, 'names'>,
    private readonly computer: Pick<Computer, 'startProgram'>,
  ) {}

  async init() {}

  async getRidesmithPath() {
    const names = await this.files.names(applications)
    return names.some((name) => name.includes(bundle)) ? applications : undefined
  }

  async openRidesmith(path?: string) {
    if (path) await this.computer.startProgram(path + bundle)
  }
}
