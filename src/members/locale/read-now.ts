/** What a file of ours says, at once. It comes from this computer, and a window can't draw anything before it has its texts. */
export function readNow(address: string): string {
  const request = new XMLHttpRequest()
  request.open('GET', address, false)
  request.send()
  if (request.status !== 200) throw new Error(`${address} answered ${request.status}`)
  return request.responseText
}
