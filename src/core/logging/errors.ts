// Thrown values come from everywhere and may be anything, also objects whose properties throw when they are read.
const secretHeaders = ['authorization', 'proxy-authorization', 'cookie', 'set-cookie']

/** For `JSON.stringify`: keeps the secrets of requests out of logs and reports. */
export const redactHeader = (name: string, value: unknown) => (secretHeaders.includes(name.toLowerCase()) ? '<redacted>' : value)

/** What one look at a value gives, if that is a text with something in it. */
export function readableText(reading: () => unknown): string | undefined {
  try {
    const text = reading()
    if (typeof text === 'string' && text) return text
  } catch {}
}

export const errorStackText = (value: any) => readableText(() => value.stack)

/** For logs and reports: with the stack, if there is one. */
export const describeError = (value: unknown) => errorStackText(value) ?? redactedJson(value) ?? messageText(value) ?? generalText(value)

/** For people, and for lines that name the place themselves: without the stack. */
export const describeErrorMessage = (value: unknown) => messageText(value) ?? redactedJson(value) ?? generalText(value)

/** Gives a failure whose stack can't be read one that can, so that whoever prints it later doesn't fail as well. */
export function ensureReadableStack(value: unknown) {
  if (typeof value !== 'object' || value === null) return
  try {
    void (value as Error).stack
  } catch {
    const name = readableText(() => (value as Error).name) ?? 'Error'
    const stack = `${name}: ${messageText(value) ?? ''}`
    try {
      Object.defineProperty(value, 'stack', { value: stack, writable: true, configurable: true })
    } catch {}
  }
}

const messageText = (value: any) => readableText(() => value.message)
const generalText = (value: unknown) => readableText(() => String(value)) ?? '<thrown value with no readable description>'

function redactedJson(value: unknown) {
  const json = typeof value === 'object' && value ? readableText(() => JSON.stringify(value, redactHeader)) : undefined
  return json === '{}' ? undefined : json
}
