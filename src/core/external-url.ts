const openable = /^(https?|mailto):/i
const anyScheme = /^[a-z][a-z\d+.-]*:/i

/**
 * The address that a page may hand to the system's browser or mail program, or nothing.
 * A path needs the `base` of the site it belongs to. Addresses come from anyone: what isn't allowed here never reaches the system.
 */
export function resolveAllowedExternalUrl(address: unknown, base?: string): string | undefined {
  if (typeof address !== 'string' || !address || address.includes('\\')) return
  // Controls and the blank are all that lies before the exclamation mark.
  const encoded = address.replace(/%(?![\dA-F]{2})|[^!-\uffff]|["`<>|^{}]/gi, percentEncoded)
  if (anyScheme.test(encoded)) return openable.test(encoded) ? encoded : undefined
  const site = /^https?:\/\/[^/?#\\]+/i.exec(base ?? '')?.[0]
  return site && /^\/(?!\/)/.test(encoded) ? site + encoded : undefined
}

const percentEncoded = (character: string) => `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`
