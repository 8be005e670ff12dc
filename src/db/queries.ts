import type { Entity } from './entity'
import type { DbSet } from './sets'

export class EntityQuery<R extends { id: any }, E extends Entity<R>> {
  constructor(readonly dbSet: DbSet<R, E>) {}
}
