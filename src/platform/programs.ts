import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

/** The folder above `dist/`, which is also the one above `src/`: this file is found from both, as tests run it unbuilt. */
export const applicationFolder = fileURLToPath(new URL('../..', import.meta.url))

/** The path of a built program that runs in a process or thread of its own. */
export const programPath = (name: string): string => join(applicationFolder, 'dist', 'node', `${name}.js`)
