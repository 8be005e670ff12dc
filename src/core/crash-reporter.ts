import { autorun } from 'mobx'
import { machine } from '../platform/machine'
import { type ErrorReporter, setErrorReporter } from './background-errors'
import { BusValueConsumer, type BusValues } from './bus/bus-values'
import type { MessageBus } from './bus/message-bus'
import { config } from './config'
import { CrashReportClient, withBuildPaths } from './crash-reports'
import { describeErrorMessage } from './logging/errors'
import type { SystemInfoProvider } from './system-info'

interface SignedIn {
  readonly username: string | null
}

let reporter: ErrorReporter | undefined

/**
 * Starts reporting this window's errors. Does nothing in development builds. Throws when the build has no key for the crash-report service.
 */
export function initCrashReporter(credentials: SignedIn, systemInfo: SystemInfoProvider, messageBus: MessageBus) {
  if (!systemInfo.isRelease || reporter) return
  if (!systemInfo.raygunApiKey) throw new Error("CrashReportClient needs a raygunApiKey on this platform's SystemInfoProvider")
  reporter = new CrashReporter(credentials, systemInfo, messageBus)
  setErrorReporter(reporter)
}

// These functions add data to later crash reports. They do nothing while errors aren't reported.

export const tagDeviceLayer = (layer: string) => reporter?.tagDeviceLayer(layer)
export const attachCustomData = (key: string, value: unknown) => reporter?.attachCustomData(key, value)
export const detachCustomData = (key: string) => reporter?.detachCustomData(key)

/** Harmless messages that browsers report as errors. They are never sent. */
const noise = ['ResizeObserver loop completed with undelivered notifications', 'ResizeObserver loop limit exceeded']

/** Sends crash reports about a window's errors, with the signed-in member and the current workout. */
export class CrashReporter implements ErrorReporter {
  readonly #baseTags: readonly string[]
  #shared: BusValues['RaygunCustomData'] = {}
  readonly #attached = new Map<string, unknown>()
  #hasSentLocked = false

  constructor(
    credentials: SignedIn,
    systemInfo: SystemInfoProvider,
    messageBus: MessageBus,
    private readonly client = new CrashReportClient(config, sendFromNode),
  ) {
    const { appChannel, framework, osName, agentString: UUID } = systemInfo
    this.#baseTags = [`channel-${appChannel}`, `framework-${framework}`, `platform-${framework}-${osName}`]
    client.tags = this.#baseTags
    client.version = systemInfo.appVersion
    client.beforeSend = (report) => {
      const message = report.Details.Error.Message.trim()
      return noise.some((start) => message.startsWith(start)) ? undefined : withBuildPaths(systemInfo, report)
    }
    autorun(() => {
      const { username } = credentials
      client.user = { Identifier: username || 'anonymous', UUID, IsAnonymous: username === null }
    })
    new BusValueConsumer('RaygunCustomData', messageBus).whenValue((data) => {
      this.#shared = data
      this.#describe()
    })
  }

  sendError(error: unknown, context?: Record<string, unknown>) {
    // Report a locked database only once, because callers try again and again.
    if (describeErrorMessage(error).includes('database is locked')) {
      if (this.#hasSentLocked) return
      this.#hasSentLocked = true
    }
    void this.client.send(error, context)
  }

  tagDeviceLayer(layer: string) {
    this.client.tags = [...this.#baseTags, `device-layer-${layer}`]
  }

  attachCustomData(key: string, value: unknown) {
    this.#attached.set(key, value)
    this.#describe()
  }

  detachCustomData(key: string) {
    this.#attached.delete(key)
    this.#describe()
  }

  #describe() {
    this.client.customData = { ...this.#shared, ...Object.fromEntries(this.#attached) }
  }
}

/** Sends crash reports through the Node process beside the page, which isn't bound by the browser's cross-origin rules. */
const sendFromNode: ConstructorParameters<typeof CrashReportClient>[1] = (url, request) =>
  machine.http.send(crypto.randomUUID(), { url, ...request, timeout: 60_000 })
