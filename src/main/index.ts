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
  // If a newer version has been downloaded, this process starts it and ends. An application that runs from its sources doesn't.
  if (app.packaged && (await versions.handOver(app.argv))) app.exit(0)
  // Until this process has the lock, it writes to the console only: the log files belong to the process that has the lock.
  console.log('Bootstrapper', 'Acquiring single instance app lock')
  const isFirst = await app.takeLock(folder)
  console.log('Bootstrapper', `Lock check complete ${isFirst}`)
  // The application already runs in another process, which has received the arguments of this one. So this process ends.
  if (!isFirst) app.exit(0)

  app.userData = userData
  // The browser starts while the rest of the program loads, as it takes longer. For the same reason, no large module may be imported above.
  const browser = app.start()
  // Keeps Node from reporting an unhandled error if the browser can't start. The function `start` handles that error.
  browser.catch(() => {})
  const { start } = await import('./start')
  await start(browser)
} catch (error) {
  // The application already runs in another process, which doesn't answer. No version could start now, so a newly downloaded version
  // doesn't count as faulty because of this.
  if (error instanceof RunsSilently) await versions.endTrial()
  // If a new version fails at its first start, it exits without a message. The previous version starts instead, and shows the error if it
  // fails, too.
  if (versions.isOnTrial) {
    console.error(error)
    app.exit(1)
  }
  // The module is imported only when it's needed, as it loads the texts of all languages.
  const { tellFailedStart } = await import('./failed-start')
  await tellFailedStart(error, folder)
}
