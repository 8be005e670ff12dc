import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

/**
 * The folder that holds `dist/`, and in development `src/`. It's found from `dist/node` and from
 * `src/platform`, because tests run this file unbuilt.
 */
export const applicationFolder = fileURLToPath(new URL('../..', import.meta.url))

/** The path of a built program that runs in a process or thread of its own. */
export const programPath = (name: string): string => join(applicationFolder, 'dist', 'node', `${name}.js`)
