import { spawn } from 'node:child_process'

/** As `SetThreadExecutionState` takes it: from now on, the system is needed. */
const windowsProgram = `
$system = Add-Type -PassThru -Name Power -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
[void]$system::SetThreadExecutionState(2147483649)
[void][Console]::In.ReadToEnd()`

/** What keeps each system awake for as long as another program runs. That one runs until nobody writes to it any more. */
const programs: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  linux: ['systemd-inhibit', '--what=idle:sleep', '--who=GlimmerFenn', '--why=A ride goes on', '--mode=block', 'cat'],
  darwin: ['caffeinate', '-i', 'cat'],
  win32: ['powershell', '-NoProfile', '-NonInteractive', '-Command', windowsProgram],
}

/**
 * The computer doesn't go to sleep by itself until the answered function is called or this process has ended, in whatever way. Some
 * systems have no such program, or refuse; then their own settings count.
 */
export function holdSystemAwake(platform: NodeJS.Platform = process.platform): () => void {
  const [program, ...args] = programs[platform] ?? []
  if (!program) return () => {}
  const holder = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true })
  holder.on('error', (error) => console.error("The computer can't be kept awake:", error.message))
  holder.stdin.on('error', () => {})
  return () => holder.stdin.end()
}
