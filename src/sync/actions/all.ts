// All actions that `requests.ts` refers to by name.
export * from './catalogs'
export * from './full'
export * from './prime'
export * from './translations'
