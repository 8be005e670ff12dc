import type { SystemInfoProvider } from '../core/system-info'
import type { RealtimeLoggingEndpoint } from './endpoints/realtime-logging'

type Level = Parameters<RealtimeLoggingEndpoint['send']>[0]

/** Sends log lines to the web service at the moment they are written. Never throws; callers needn't wait for it. */
export class RemoteLogSender {
  constructor(
    private readonly endpoint: Pick<RealtimeLoggingEndpoint, 'send'>,
    private readonly systemInfo: Pick<SystemInfoProvider, 'appChannel' | 'appVersion' | 'framework' | 'gitCommitHash' | 'osName'>,
  ) {}

  debug = (message: string, data: object) => this.send('debug', message, data)
  info = (message: string, data: object) => this.send('info', message, data)
  warn = (message: string, data: object) => this.send('warn', message, data)
  error = (message: string, data: object) => this.send('error', message, data)

  async send(level: Level, message: string, data: object): Promise<void> {
    const { appChannel: channel, gitCommitHash: commit, framework, osName: os, appVersion: version } = this.systemInfo
    try {
      await this.endpoint.send(level, message, { ...data, channel, commit, framework, os, version })
    } catch (error) {
      console.error('A line was not sent to the web service:', error)
    }
  }
}
