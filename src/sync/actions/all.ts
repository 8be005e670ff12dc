// All sync jobs that `requests.ts` refers to by the name of their class.
export * from './catalogs'
export * from './full'
export * from './prime'
export * from './translations'
