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
  // Only a packaged application hands over to a newer version.
  if (app.packaged && (await versions.handOver(app.argv))) app.exit(0)
  // These lines go to the console only, as the log files belong to the process that gets the lock.
  console.log('Bootstrapper', 'Acquiring single instance app lock')
  const isFirst = await app.takeLock(folder)
  console.log('Bootstrapper', `Lock check complete ${isFirst}`)
  // Another process already works with this data directory. It has received the arguments of this one.
  if (!isFirst) app.exit(0)

  app.userData = userData
  // The browser takes longer to start than the rest of the program to load. So no large module may be imported above.
  const browser = app.start()
  // Prevents an unhandled rejection. `start` awaits the browser and handles its error.
  browser.catch(() => {})
  const { start } = await import('./start')
  await start(browser)
} catch (error) {
  // A running application that doesn't answer blocks every version, so the new version isn't to blame.
  if (error instanceof RunsSilently) await versions.endTrial()
  // A new version that fails at its first start only exits. The previous version starts instead, and shows the error if it has it, too.
  if (versions.isOnTrial) {
    console.error(error)
    app.exit(1)
  }
  // Imported only now, as this module loads the texts of all languages.
  const { tellFailedStart } = await import('./failed-start')
  await tellFailedStart(error, folder)
}
