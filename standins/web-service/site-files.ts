import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Answer, Refusal, type Resources } from './resource'

/** The folder of the built pages. It has the same address from the sources, where tests run this file, and from the built programs. */
const folder = fileURLToPath(new URL('../../dist/site', import.meta.url))

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
}

/** The built pages: one document that stands for all, and what it loads. */
export const siteResources: Resources = {
  'GET app/embedded/app/{page…}': () => file('standins/web-service/site/index.html', 'no-cache'),
  // Another content has another name.
  'GET assets/{name}': ({ path }) => file(`assets/${path.name}`, 'max-age=31536000, immutable'),
}

async function file(path: string, cacheControl: string): Promise<Answer> {
  const type = types[extname(path)]
  const content = type && !path.includes('..') && (await readFile(join(folder, path)).catch(() => undefined))
  if (!content) throw new Refusal(404, `The pages lack ${path}. "npm run build" makes them`)
  return new Answer(content, { headers: { 'content-type': type, 'cache-control': cacheControl } })
}
