// These functions turn thrown values into text. Such values may be anything, even objects whose properties throw when they are read.
const secretHeaders = ['authorization', 'proxy-authorization', 'cookie', 'set-cookie']

/** A replacer for `JSON.stringify` that keeps authorization headers and cookies out of logs and reports. */
export const redactHeader = (name: string, value: unknown) => (secretHeaders.includes(name.toLowerCase()) ? '<redacted>' : value)

/** Returns the text that `reading` returns, or undefined when it throws or returns an empty text or another type. */
export function readableText(reading: () => unknown): string | undefined {
  try {
    const text = reading()
    if (typeof text === 'string' && text) return text
  } catch {}
}

export const errorStackText = (value: any) => readableText(() => value.stack)

/** Describes an error for logs and reports, with its stack if there is one. */
export const describeError = (value: unknown) => errorStackText(value) ?? redactedJson(value) ?? messageText(value) ?? generalText(value)

/** Describes an error without its stack, for messages to members and for log lines that already tell where it happened. */
export const describeErrorMessage = (value: unknown) => messageText(value) ?? redactedJson(value) ?? generalText(value)

/** Replaces an error's stack by a readable one if reading it throws, so that logging the error later can't fail. */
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
