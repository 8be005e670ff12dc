import { join } from 'node:path'
import { dataDirectoryOverride } from '../core/command-line'
import { config } from '../core/config'
import { dataDirectory } from '../core/files/data-directory'
import { Versions } from '../platform/main/versions'

/**
 * Folder for files that belong to the computer's user and not to a member, such as downloaded versions. It lies beside the data directory,
 * so it stays when that is emptied.
 */
export const userData = `${dataDirectory(dataDirectoryOverride())}-user`

export const versions = new Versions(join(userData, 'versions'), config.version)
