import { spawn } from 'node:child_process'

/**
 * A PowerShell program that keeps Windows from going to sleep until its input ends. The number stands for the flags "from now on" and "the
 * system is needed".
 */
const windowsProgram = `
$system = Add-Type -PassThru -Name Power -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
[void]$system::SetThreadExecutionState(2147483649)
[void][Console]::In.ReadToEnd()`

/** For each operating system, a command that keeps the computer awake while it runs. It ends when its input ends. */
const programs: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  linux: ['systemd-inhibit', '--what=idle:sleep', '--who=GlimmerFenn', '--why=A ride goes on', '--mode=block', 'cat'],
  darwin: ['caffeinate', '-i', 'cat'],
  win32: ['powershell', '-NoProfile', '-NonInteractive', '-Command', windowsProgram],
}

/**
 * Keeps the computer from going to sleep until the returned function is called or this process ends in any way. If the system lacks the
 * program for this, or refuses, it may go to sleep as usual.
 */
export function holdSystemAwake(platform: NodeJS.Platform = process.platform): () => void {
  const [program, ...args] = programs[platform] ?? []
  if (!program) return () => {}
  const holder = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true })
  holder.on('error', (error) => console.error("The computer can't be kept awake:", error.message))
  holder.stdin.on('error', () => {})
  return () => holder.stdin.end()
}
