import { expect, test, vi } from 'vitest'
import { RemoteLogSender } from './remote-log'

test("A remote log line names its build, and a failure to send it doesn't reach the caller", async () => {
  const build = { appChannel: 'Beta', appVersion: '1.2', framework: 'Node' as const, gitCommitHash: 'abc', osName: 'Mac' }
  const send = vi.fn(async () => {})
  const sender = new RemoteLogSender({ send }, build)
  await sender.debug('Next', { stage: 'Volume', version: 'mine' })
  const from = { channel: 'Beta', commit: 'abc', framework: 'Node', os: 'Mac', version: '1.2' }
  expect(send).toHaveBeenCalledExactlyOnceWith('debug', 'Next', { stage: 'Volume', ...from })

  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  send.mockRejectedValueOnce(new Error('away'))
  await sender.warn('Next', {})
  expect(told).toHaveBeenCalledOnce()
})
