const openable = /^(https?|mailto):/i
const anyScheme = /^[a-z][a-z\d+.-]*:/i

/**
 * Checks an address that a page wants to open in the system's browser or mail program. Returns the full address, or undefined when it isn't
 * allowed. A path like "/plans" needs `base`, the address of its site. Addresses may come from untrusted pages, so no unchecked one may
 * reach the system.
 */
export function resolveAllowedExternalUrl(address: unknown, base?: string): string | undefined {
  if (typeof address !== 'string' || !address || address.includes('\\')) return
  // `[^!-\uffff]` matches control characters and blanks.
  const encoded = address.replace(/%(?![\dA-F]{2})|[^!-\uffff]|["`<>|^{}]/gi, percentEncoded)
  if (anyScheme.test(encoded)) return openable.test(encoded) ? encoded : undefined
  const site = /^https?:\/\/[^/?#\\]+/i.exec(base ?? '')?.[0]
  return site && /^\/(?!\/)/.test(encoded) ? site + encoded : undefined
}

const percentEncoded = (character: string) => `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`
