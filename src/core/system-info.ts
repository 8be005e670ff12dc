import { machine } from '../platform/machine'
import type { Computer } from '../platform/node/computer'
import { type Config, config } from './config'
import { DefaultLogger } from './logging/default-logger'

/** Some systems report these languages without a region. The web service expects these locales for them. */
const fullLocales: Record<string, string> = { es: 'es-ES', ja: 'ja-JP', fr: 'fr-FR', it: 'it-IT' }
export const fullLocale = (locale: string): string => fullLocales[locale] ?? locale

/** Information about the build, the operating system and the computer. It's the same in every process. */
export class SystemInfoProvider {
  readonly isDesktop = true
  readonly isMobile = false
  readonly deviceIdiom = 'Desktop'
  readonly framework = 'Node'
  #agentString: string | undefined

  constructor(
    private readonly computer: Computer = machine.computer,
    /** Returns the system's locale. Documents get it at their start; the main process passes a function that asks the browser. */
    private readonly locale: () => string | undefined = () => machine.atStart['get-locale'],
    /** The signed-in member, whose time zone is preferred to the system's. */
    private readonly members?: { current?: { tzdbIdentifier?: string | null } | null },
    private readonly build: Config = config,
  ) {}

  get isRelease() {
    return this.build.isRelease
  }
  get appChannel() {
    return this.build.channel
  }
  get appVersion() {
    return this.build.version
  }
  get gitCommitHash() {
    return this.build.gitCommitHash
  }
  get googleMapsStaticKey() {
    return this.build.googleMapsStaticKey
  }
  get raygunApiKey() {
    return this.build.raygunApiKey
  }

  get isProduction() {
    return this.appChannel.toLowerCase() === 'production'
  }
  get isBeta() {
    return this.appChannel.toLowerCase() === 'beta'
  }
  get isInternal() {
    return !this.isProduction && !this.isBeta
  }
  get displayableVersion() {
    return this.isProduction ? this.appVersion : `${this.appVersion}-${this.appChannel}`
  }
  /** A name for this build, by which crash reports tell its scripts from those of other builds. */
  get bundleHash() {
    return this.isRelease ? this.gitCommitHash.replace(/\W.*/s, '') : 'development'
  }

  get isWindows() {
    return this.computer.platform === 'win32'
  }
  get osName() {
    return { darwin: 'Mac', win32: 'Windows' }[this.computer.platform] ?? 'unsupported'
  }
  get osVersion() {
    return `${this.computer.system} ${this.computer.release} ${this.computer.architecture}`
  }
  get os() {
    return this.osName === 'Mac' ? `macOS ${this.computer.release}` : this.computer.release
  }
  get platform() {
    return `${this.framework} ${this.computer.node}`
  }
  get deviceName() {
    return this.computer.name.replace(/\r\n|\r|\n/, ' ')
  }

  /** True on a Mac whose system is too old for this application; always false on other systems. */
  get isUnsupportedOs() {
    return this.osName === 'Mac' && !(Number.parseInt(this.computer.release, 10) >= 15)
  }

  /** Tells whether Bluetooth LE works reliably: on Windows 10, that's so from build 17134 on. */
  get isWindows10BleCompatible() {
    const [major = 0, , build = 0] = this.computer.release.split('.').map(Number)
    return this.isWindows && ((major === 10 && build >= 17134) || major >= 11)
  }

  async isWindows10BleActive(): Promise<boolean> {
    if (!this.isWindows) return false
    try {
      return await this.computer.hasWindowsBluetooth()
    } catch (error) {
      new DefaultLogger('SystemInfoProvider').log("Windows didn't say whether it serves Bluetooth LE:", error)
      return false
    }
  }

  get timezone(): string {
    return this.members?.current?.tzdbIdentifier || Intl.DateTimeFormat().resolvedOptions().timeZone
  }

  get systemLocale(): string {
    const locale = this.locale() ?? 'en-US'
    if (!locale)
      new DefaultLogger('SystemInfoProvider').logWithIndexing('The system locale is empty. Read it after the first window is ready.')
    return fullLocale(locale)
  }

  /**
   * The text that names the application and the computer to the web service. It's sent as an HTTP header, where only ASCII characters are
   * allowed.
   */
  get agentString(): string {
    const device = [...this.deviceName].filter((character) => character <= '\x7f').join('')
    this.#agentString ??=
      `${this.displayableVersion} ${this.osVersion} (${device}; ${this.systemLocale}) ` +
      `${this.framework} ${this.computer.node}; ${this.osName} ${this.isRelease ? 'Release' : 'Debug'}`
    return this.#agentString
  }
}
