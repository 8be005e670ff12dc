/**
 * The address of the web service; ends with "/". An invalid choice falls back to production, because the screen that corrects it needs the
 * service.
 */
export function serviceAddress(chosen: string, production: string): string {
  const address = URL.canParse(chosen) ? new URL(chosen).href : production
  return address.endsWith('/') ? address : `${address}/`
}
