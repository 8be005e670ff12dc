import { statfs } from 'node:fs/promises'

/** In bytes. A ride and what the browser keeps need a few megabytes. */
const enoughSpace = 20_000_000

/** The application starts on a disk without room, but can't store a ride there. */
export async function warnOfFullDisk(folder: string) {
  const { bavail, bsize } = await statfs(folder)
  if (bavail * bsize >= enoughSpace) return
  // It brings the texts of all languages.
  const { tellAlmostFullDisk } = await import('./failed-start')
  await tellAlmostFullDisk(folder)
}
