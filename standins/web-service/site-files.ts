import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Answer, Refusal, type Resources } from './resource'

/** Folder of the built pages. This relative path is right both for this source file, which tests run, and for the built program. */
const folder = fileURLToPath(new URL('../../dist/site', import.meta.url))

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
}

/** Sends the files of the built web site: one HTML document for all pages, and the files that it loads. */
export const siteResources: Resources = {
  'GET app/embedded/app/{page…}': () => file('standins/web-service/site/index.html', 'no-cache'),
  // Browsers may keep these files forever, as their names change with their content.
  'GET assets/{name}': ({ path }) => file(`assets/${path.name}`, 'max-age=31536000, immutable'),
}

async function file(path: string, cacheControl: string): Promise<Answer> {
  const type = types[extname(path)]
  const content = type && !path.includes('..') && (await readFile(join(folder, path)).catch(() => undefined))
  if (!content) throw new Refusal(404, `The pages lack ${path}. "npm run build" makes them`)
  return new Answer(content, { headers: { 'content-type': type, 'cache-control': cacheControl } })
}
