import { join } from 'node:path'
import { dataDirectoryOverride } from '../core/command-line'
import { config } from '../core/config'
import { dataDirectory } from '../core/files/data-directory'
import { Versions } from '../platform/main/versions'

/** What is the user's on this computer and no part of the data. It lies beside the data, because a reset of those leaves it alone. */
export const userData = `${dataDirectory(dataDirectoryOverride())}-user`

export const versions = new Versions(join(userData, 'versions'), config.version)
