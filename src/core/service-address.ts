/** Where the web service is. Ends with "/". A mistyped choice doesn't count: the screen where it can be mended needs the service, too. */
export function serviceAddress(chosen: string, production: string): string {
  const address = URL.canParse(chosen) ? new URL(chosen).href : production
  return address.endsWith('/') ? address : `${address}/`
}
