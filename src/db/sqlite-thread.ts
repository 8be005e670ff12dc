import { documentLease } from '../core/transactions'
import { serveDatabases } from '../platform/node/database-thread'
import { openSqlite } from './sqlite'

serveDatabases((path, main) => openSqlite(path, documentLease(main)))
