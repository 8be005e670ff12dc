import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { Answer, Refusal, type Resources } from './resource'

/** Files that `npm run package` has written: installers, and updates for installed applications. */
export const packageResources = (folder: string): Resources =>
  Object.fromEntries(
    ['installers', 'updates'].map((kind) => [
      `GET ${kind}/{file}`,
      async ({ path }) => {
        const content = await readFile(join(folder, kind, basename(path.file!))).catch(() => {
          throw new Refusal(404, `There is no ${path.file}. "npm run package -- --local" makes packages`)
        })
        return new Answer(content, { headers: { 'content-type': 'application/octet-stream' } })
      },
    ]),
  )
