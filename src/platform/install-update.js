// Puts a new version in the place of the old one while the application isn't running. It's started from a copy outside of
// the application's folder: <process id of the application> <its folder> <folder of the new version> [program and arguments].
import { spawn } from 'node:child_process'
import { renameSync, rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'

const [, self = '', processId, folder = '', fresh = '', ...relaunch] = process.argv
const old = `${folder}.old`

const isRunning = () => {
  try {
    return process.kill(Number(processId), 0)
  } catch {
    return false
  }
}

/** Windows refuses while a process that the application started still ends. @param {() => void} step */
async function insist(step) {
  for (let attempt = 1; ; attempt++) {
    try {
      return step()
    } catch (error) {
      if (attempt === 20) throw error
      await wait(500)
    }
  }
}

for (let i = 0; i < 600 && isRunning(); i++) await wait(100)
try {
  if (!isRunning()) {
    rmSync(old, { recursive: true, force: true })
    await insist(() => renameSync(folder, old))
    try {
      renameSync(fresh, folder)
    } catch (error) {
      renameSync(old, folder)
      throw error
    }
  }
} finally {
  if (relaunch.length) spawn(process.execPath, relaunch, { detached: true, stdio: 'ignore' }).unref()
  rmSync(self)
  rmSync(old, { recursive: true, force: true })
}
