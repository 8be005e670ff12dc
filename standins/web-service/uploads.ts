import { Answer, field, Refusal, type Resources } from './resource'
import type { Store } from './store'

/**
 * Stores files that applications upload. They arrive in numbered parts, and are complete when the application has listed all parts without
 * a gap.
 */
export function uploadResources(store: Store): Resources {
  const created = new Answer(undefined, { status: 201 })
  const add = (member: number, file: string, blockId: string, content: Uint8Array) => {
    store.addBlock(member, file, numberOf(blockId), content)
    return created
  }
  const complete = (member: number, file: string, blockIds: string[]) => {
    const numbers = blockIds.map(numberOf)
    const blocks = store.blocks(member, file)
    const isWhole = numbers.length && numbers.every((number, index) => number === index && blocks[index]?.number === index)
    if (!isWhole || blocks.length !== numbers.length)
      throw new Refusal(400, `${file} has gaps: parts ${numbers} were named, ${blocks.length} are here`)
    store.write('upload', member, { id: file, size: blocks.reduce((size, { content }) => size + content.length, 0) })
    return created
  }

  const resumable = ['v2/applicationlogs', 'v2/bletapes'].map(
    (path): Resources => ({
      [`HEAD ${path}/{name}`]: ({ member, path: { name } }) =>
        new Answer(undefined, { status: store.one('upload', member, `${path}/${name}`) ? 200 : 404 }),
      [`GET ${path}/{name}`]: ({ member, path: { name } }) => {
        const blocks = store.blocks(member, `${path}/${name}`)
        const gap = blocks.findIndex(({ number }, index) => number !== index)
        return gap < 0 ? blocks.length : gap
      },
      [`POST ${path}/stream`]: ({ member, body }) =>
        add(member, `${path}/${field(body, 'name')}`, field(body, 'blockId'), Buffer.from(field(body, 'chunk'), 'base64')),
      [`POST ${path}/stream-complete`]: ({ member, body }) =>
        complete(member, `${path}/${field(body, 'fileName')}`, field(body, 'blockIds')),
    }),
  )

  return Object.assign({}, ...resumable, {
    'POST v1/support/appdata': async ({ member, body }) => {
      const form = await formOf(body)
      const file = form.get('file')
      if (!(file instanceof File)) throw new Refusal(400, 'The form lacks a "file"')
      return add(member, `v1/support/appdata/${file.name}`, String(form.get('blockId')), new Uint8Array(await file.arrayBuffer()))
    },
    'POST v1/support/appdata-complete': ({ member, body }) =>
      complete(member, `v1/support/appdata/${field(body, 'fileName')}`, field(body, 'blockIds')),
    'POST v1/realtime-logging/{level}': () => undefined,
  } satisfies Resources)
}

/** Reads the number of an uploaded part from its id: six digits, encoded as Base64. */
function numberOf(blockId: string): number {
  const digits = Buffer.from(blockId, 'base64').toString()
  if (!/^\d{6}$/.test(digits)) throw new Refusal(400, `"${blockId}" is no id of a part`)
  return Number(digits)
}

/** Reads an uploaded form. The text that separates its fields is taken from the first line, as some clients omit it from the header. */
function formOf(content: Buffer): Promise<FormData> {
  const boundary = content.subarray(2, content.indexOf('\r\n')).toString()
  return new Response(new Uint8Array(content), { headers: { 'content-type': `multipart/form-data; boundary=${boundary}` } }).formData()
}
