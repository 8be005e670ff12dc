import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { applicationFolder } from '../../platform/programs'

/** Does for Node processes what `read-now.ts` does for pages. Both read the same files, which are built together with the pages. */
export const readNow = (address: string): string => readFileSync(join(applicationFolder, 'dist/page', address), 'utf8')
