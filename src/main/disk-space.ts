import { statfs } from 'node:fs/promises'

/** Free bytes on the disk below which members are warned. A ride and the browser's files need a few megabytes. */
const enoughSpace = 20_000_000

/** Warns the member if the disk is almost full. The application can start then, but can't store a ride. */
export async function warnOfFullDisk(folder: string) {
  const { bavail, bsize } = await statfs(folder)
  if (bavail * bsize >= enoughSpace) return
  // The module is imported only when it's needed, as it loads the texts of all languages.
  const { tellAlmostFullDisk } = await import('./failed-start')
  await tellAlmostFullDisk(folder)
}
