export class DbContext {}
export class AppDbContext extends DbContext {}
export class EmbeddedAppDbContext extends AppDbContext {}
