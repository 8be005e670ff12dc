import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { config } from '../core/config'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { app } from '../platform/main/app'

/** Offers the version for Apple Silicon to members who run the Intel version on such a Mac. */
export async function offerAppleSiliconVersion(
  application: Pick<typeof app, 'ask' | 'openExternal' | 'quit'>,
  log: Pick<TaggedLogger, 'log'>,
  isTranslated = isTranslatedByRosetta,
) {
  const isIntelVersion = await isTranslated()
  log.log(`Rosetta check (runningUnderARM64Translation=${isIntelVersion}, arch=${process.arch})`)
  if (!isIntelVersion) return
  const choice = await application.ask(
    'GlimmerFenn for Apple Silicon',
    "You're running the Intel version of GlimmerFenn on an Apple Silicon Mac.\n\n" +
      'GlimmerFenn runs much faster with the Apple Silicon version. Download it now and install it to get the best experience.',
    ['Download', 'Not Now'],
  )
  if (choice !== 0) return log.log('Rosetta prompt dismissed')
  log.log('Rosetta prompt accepted - opening arm64 download and quitting')
  await application.openExternal(`${config.installerLocation}/GlimmerFenn-${config.channel}-arm64.dmg`)
  await application.quit()
}

/** Whether macOS translates this program's Intel code for an Apple processor. Intel Macs and old systems lack `sysctl.proc_translated`. */
const isTranslatedByRosetta = () =>
  promisify(execFile)('sysctl', ['-n', 'sysctl.proc_translated']).then(
    ({ stdout }) => stdout.trim() === '1',
    () => false,
  )
