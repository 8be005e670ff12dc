/**
 * Reads one of the application's own files synchronously. Windows need their translated texts before they can draw anything, and the file
 * is on this computer.
 */
export function readNow(address: string): string {
  const request = new XMLHttpRequest()
  request.open('GET', address, false)
  request.send()
  if (request.status !== 200) throw new Error(`${address} answered ${request.status}`)
  return request.responseText
}
