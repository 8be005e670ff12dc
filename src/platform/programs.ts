import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

/**
 * The application's folder. It contains `dist/` with the built programs and, in development, `src/`. The path is right for built code and
 * for tests, which run this file from `src/platform`.
 */
export const applicationFolder = fileURLToPath(new URL('../..', import.meta.url))

/** Path of a built program of the application, which runs in a process or thread of its own. */
export const programPath = (name: string): string => join(applicationFolder, 'dist', 'node', `${name}.js`)
