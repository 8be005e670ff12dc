import { BusValueConsumer, type BusValues } from './bus/bus-values'
import type { MessageBus } from './bus/message-bus'
import { type Config, config, required } from './config'
import { describeErrorMessage, errorStackText, readableText, redactHeader } from './logging/errors'
import type { SystemInfoProvider } from './system-info'

/** An error as JSON, in the format of the crash-report service. */
export interface CrashReport {
  OccurredOn: string
  Details: {
    Version: string
    User: CrashReportUser
    Tags: readonly string[]
    UserCustomData: Record<string, unknown>
    Error: { ClassName: string; Message: string; StackTrace: StackFrame[] }
  }
}

export interface CrashReportUser {
  Identifier: string
  UUID: string
  IsAnonymous: boolean
}

export interface StackFrame {
  MethodName: string
  FileName?: string
  LineNumber?: number
  ColumnNumber?: number
}

interface PostRequest {
  method: 'POST'
  headers: Record<string, string>
  body: string
}

/** Sends errors to the crash-report service. The code that creates it sets the version, the user, the tags and the custom data. */
export class CrashReportClient {
  version = ''
  user: CrashReportUser = { Identifier: 'anonymous', UUID: '', IsAnonymous: true }
  tags: readonly string[] = []
  customData: Record<string, unknown> = {}
  /** Called with each crash report before it's sent. Can change the report, or return undefined to drop it. */
  beforeSend = (report: CrashReport): CrashReport | undefined => report

  constructor(
    private readonly settings: Partial<Config> = config,
    private readonly post: (url: string, request: PostRequest) => Promise<{ status: number }> = (url, request) => fetch(url, request),
  ) {}

  /** Sends a crash report about this error. Never throws: failures are written to the console. */
  async send(error: unknown, customData: Record<string, unknown> = {}): Promise<void> {
    try {
      const report = this.beforeSend({
        OccurredOn: new Date().toISOString(),
        Details: {
          Version: this.version,
          User: this.user,
          Tags: this.tags,
          UserCustomData: { ...this.customData, ...customData },
          Error: {
            ClassName: readableText(() => (error as Error).name) ?? typeof error,
            Message: describeErrorMessage(error),
            StackTrace: stackFrames(errorStackText(error) ?? ''),
          },
        },
      })
      if (!report) return
      const headers = { 'content-type': 'application/json', 'x-apikey': required('raygunApiKey', this.settings) }
      const body = JSON.stringify(report, redactHeader)
      const { status } = await this.post(required('crashReportAddress', this.settings), { method: 'POST', headers, body })
      if (status < 200 || status > 299) throw new Error(`The crash-report service answered ${status}`)
    } catch (failure) {
      console.error('A crash report was not sent:', failure)
    }
  }
}

/** Sends crash reports about errors of the main process. Does nothing in development builds. */
export class RaygunNodeErrorHandler {
  readonly #baseTags: readonly string[]

  constructor(
    private readonly systemInfo: SystemInfoProvider,
    messageBus: MessageBus,
    private readonly client = new CrashReportClient(),
  ) {
    const { appChannel, framework, osName, agentString: UUID } = systemInfo
    this.#baseTags = [`channel-${appChannel}`, `platform-${framework}-${osName}`]
    client.tags = this.#baseTags
    client.version = systemInfo.appVersion
    client.user = { Identifier: 'anonymous', UUID, IsAnonymous: true }
    client.beforeSend = (report) => withBuildPaths(systemInfo, report)
    new BusValueConsumer('RaygunCustomData', messageBus).whenValue((data: BusValues['RaygunCustomData']) => {
      client.customData = data
      client.user = { Identifier: data.Name ?? 'anonymous', UUID, IsAnonymous: data.Name === undefined }
    })
  }

  handleError(error: unknown, extra: Record<string, unknown> = {}) {
    if (this.systemInfo.isRelease) void this.client.send(error, extra)
  }

  tagDeviceLayer(layer: string) {
    this.client.tags = [...this.#baseTags, `device-layer-${layer}`]
  }
}

/** Rewrites the script paths in a crash report's stack, so that the crash-report service can find the scripts of this build. */
export function withBuildPaths(systemInfo: Pick<SystemInfoProvider, 'bundleHash'>, report: CrashReport): CrashReport {
  for (const frame of report.Details.Error.StackTrace) frame.FileName = rewriteStackFramePath(systemInfo, frame.FileName)
  return report
}

/**
 * Makes a script's path in a crash report the same on all computers: "…/dist/node/main.js" becomes "file://node/main-<build>.js", and a
 * page's "https://…/assets/ride.js" becomes "file://page/assets/ride-<build>.js". Paths of libraries stay.
 */
export function rewriteStackFramePath({ bundleHash }: Pick<SystemInfoProvider, 'bundleHash'>, path: string | undefined) {
  if (!path || /[\\/]node_modules[\\/]/.test(path)) return path
  const script = /^.*[\\/]dist[\\/](.*?)\.js/.exec(path.replace(/^https?:\/\/[^/]+\/(?=assets\/)/, '/dist/page/'))?.[1]
  return script === undefined ? path : `file://${script}-${bundleHash}.js`
}

function stackFrames(stack: string): StackFrame[] {
  const frames = stack.matchAll(/^\s*at (?:(.*?) \()?(.*?):(\d+):(\d+)\)?$/gm)
  return Array.from(frames, ([, MethodName = '', FileName, line, column]) => ({
    MethodName,
    FileName,
    LineNumber: Number(line),
    ColumnNumber: Number(column),
  }))
}
