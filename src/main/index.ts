import { join } from 'node:path'
import { dataDirectoryOverride } from '../core/command-line'
import { dataFiles } from '../core/files/data-directory'
import { browser } from '../platform/browser'
import { ipc } from '../platform/ipc'
import { openStore } from '../platform/store-file'
import { createWindow } from '../platform/window'

const dataFolder = dataDirectoryOverride()
const { root } = dataFiles(dataFolder)
browser.profile = join(root, '..', 'browser')
openStore(join(root, '..', 'store.json'), ipc)
ipc.atStart('get-file-system-root-override', () => dataFolder)

const window = createWindow('login', { bounds: { x: 100, y: 100, width: 960, height: 640 } })
window.load()
window.once('ready', () => window.show())
window.once('gone', (reason) => {
  console.error(reason)
  process.exitCode = 1
})
