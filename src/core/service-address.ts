/**
 * Returns the address of the web service that an administrator has chosen; it ends with "/". Instead of an invalid address, it returns that
 * of production, because the screen that corrects it needs the service.
 */
export function serviceAddress(chosen: string, production: string): string {
  const address = URL.canParse(chosen) ? new URL(chosen).href : production
  return address.endsWith('/') ? address : `${address}/`
}
