// What `requests.ts` names.
export * from './catalogs'
export * from './full'
export * from './prime'
export * from './translations'
