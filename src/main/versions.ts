import { join } from 'node:path'
import { dataDirectoryOverride } from '../core/command-line'
import { config } from '../core/config'
import { dataDirectory } from '../core/files/data-directory'
import { Versions } from '../platform/main/versions'

/**
 * Folder for files that belong to the user of this computer, such as installed versions. It lies beside the data directory, so that
 * clearing the data leaves it alone.
 */
export const userData = `${dataDirectory(dataDirectoryOverride())}-user`

export const versions = new Versions(join(userData, 'versions'), config.version)
