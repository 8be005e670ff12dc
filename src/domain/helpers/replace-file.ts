import type { FileData, FileSystem } from '../../core/files/file-system'

/** Writes a file anew. Whatever fails on the way, the old one or the new one is there as a whole. */
export async function replaceFile(files: FileSystem, path: string, data: FileData): Promise<void> {
  // Two may write the same file at once: the last one counts, and neither takes the other's away.
  const temporary = beside(path, `${crypto.randomUUID()}.tmp`)
  try {
    await files.write(temporary, data)
    await moveOver(files, temporary, path)
  } catch (error) {
    await files.unlink(temporary).catch(() => {})
    throw error
  }
}

/** For those who are about to read the file: a crash while it was replaced may have left it as its backup only. */
export async function restoreFile(files: FileSystem, path: string): Promise<void> {
  const backup = beside(path, 'bak')
  if (!(await files.exists(path)) && (await files.exists(backup))) await files.rename(backup, path)
}

async function moveOver(files: FileSystem, temporary: string, path: string) {
  try {
    return await files.rename(temporary, path)
  } catch (error) {
    if (!(await files.exists(path))) throw error
  }
  // Windows replaces no file that another program has open, but may let it be renamed.
  const backup = beside(path, 'bak')
  await files.rename(path, backup)
  try {
    await files.rename(temporary, path)
  } catch (error) {
    await files.rename(backup, path).catch(() => {})
    throw error
  }
  await files.delete(backup)
}

/** "Workouts/12.txt" has its backup as "Workouts/.12.bak" beside it. */
const beside = (path: string, kind: string) => path.replace(/([^/]+?)(\.\w+)?$/, `.$1.${kind}`)
