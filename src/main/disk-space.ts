import { statfs } from 'node:fs/promises'

/** Free bytes below which members are warned. A ride and the browser's files need a few megabytes. */
const enoughSpace = 20_000_000

/** Warns of a disk that is almost full. The application can start on it, but can't store a ride there. */
export async function warnOfFullDisk(folder: string) {
  const { bavail, bsize } = await statfs(folder)
  if (bavail * bsize >= enoughSpace) return
  // Imported only now, as this module loads the texts of all languages.
  const { tellAlmostFullDisk } = await import('./failed-start')
  await tellAlmostFullDisk(folder)
}
