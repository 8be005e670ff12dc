import { dataDirectoryOverride, webShellAddress } from '../core/command-line'
import { dataDirectory } from '../core/files/data-directory'
import { app } from '../platform/main/app'
import { RunsSilently } from '../platform/main/lock'
import { outliveReaders } from '../platform/node/output'
import { userData, versions } from './versions'

outliveReaders()
try {
  webShellAddress()
} catch (error) {
  console.error((error as Error).message)
  app.exit(1)
}
const folder = dataDirectory(dataDirectoryOverride())
try {
  // From its sources it starts as they are.
  if (app.packaged && (await versions.handOver(app.argv))) app.exit(0)
  // Only the console hears this: the log files belong to the one that gets the lock.
  console.log('Bootstrapper', 'Acquiring single instance app lock')
  const isFirst = await app.takeLock(folder)
  console.log('Bootstrapper', `Lock check complete ${isFirst}`)
  // An earlier start works on this data, and has our arguments now.
  if (!isFirst) app.exit(0)

  app.userData = userData
  // The browser takes longer to start than the rest of the program to load. So nothing big may be imported above.
  const browser = app.start()
  // Whoever needs it hears of it.
  browser.catch(() => {})
  const { start } = await import('./start')
  await start(browser)
} catch (error) {
  // That is in the way of every version, so this one isn't to blame.
  if (error instanceof RunsSilently) await versions.endTrial()
  // The version before has no such fault, or tells of it.
  if (versions.isOnTrial) {
    console.error(error)
    app.exit(1)
  }
  // It brings the texts of all languages.
  const { tellFailedStart } = await import('./failed-start')
  await tellFailedStart(error, folder)
}
