import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Container } from 'inversify'
import { config } from '../core/config'
import { RaygunNodeErrorHandler } from '../core/crash-reports'
import { FileSystem } from '../core/files/file-system'
import { WorkoutFileEncryption } from '../core/files/workout-file-encryption'
import { FailedArchiveCleaner } from '../core/logging/failed-archive-cleaner'
import { logger } from '../core/logging/tagged-logger'
import { derived, type NamedToken, one } from '../core/services'
import { SystemInfoProvider } from '../core/system-info'
import { IDbConnection, IEmbeddedDbConnection } from './connection'
import { importMigrations, type MigrationServices, ordinaryMigrations } from './migrations'
import { MigrationRunner } from './migrations/runner'
import type { NodeDbConnection } from './node-connection'
import { DatabaseProvisioning, type ProvisioningOptions } from './provisioning'

const migrationServices = (container: Container): MigrationServices => ({
  fileSystem: container.get(FileSystem),
  encryption: container.get(WorkoutFileEncryption),
  failedArchives: container.get(FailedArchiveCleaner),
  crashReports: container.get(RaygunNodeErrorHandler),
})

const options = (container: Container): ProvisioningOptions => ({
  dataDirectory: container.get(FileSystem).getGlimmerFennDataPath(),
  // The folder that contains the archive with the initial database. The build puts it beside the folder of its programs.
  installation: dirname(dirname(fileURLToPath(import.meta.url))),
  productionEndpoint: config.apiAddress,
  isBeta: container.get(SystemInfoProvider).isBeta,
})

/**
 * The classes that create and update the databases, for the service container of the main process. There, both database connections are a
 * `NodeDbConnection`.
 */
export const provisioning = [
  one(MigrationRunner, [
    derived(Container, (container) => ordinaryMigrations(migrationServices(container))),
    derived(Container, (container) => importMigrations(migrationServices(container))),
    logger('MigrationRunner'),
  ]),
  one(DatabaseProvisioning, [
    derived(Container, options),
    MigrationRunner,
    IDbConnection as NamedToken<NodeDbConnection>,
    IEmbeddedDbConnection as NamedToken<NodeDbConnection>,
    logger('Embedded Database'),
  ]),
]
