import { fileURLToPath } from 'node:url'

/** A built program that runs in a process of its own. Found from here too when tests run this file unbuilt. */
export const programPath = (name: string): string => fileURLToPath(new URL(`../../dist/node/${name}.js`, import.meta.url))
