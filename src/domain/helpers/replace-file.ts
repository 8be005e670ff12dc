import type { FileData, FileSystem } from '../../core/files/file-system'

/** Replaces the content of a file. If a step fails, the file still holds either the old or the new content as a whole. */
export async function replaceFile(files: FileSystem, path: string, data: FileData): Promise<void> {
  // A random name, as two callers may write the same file at once: the last one wins, and neither deletes the other's temporary
  // file.
  const temporary = beside(path, `${crypto.randomUUID()}.tmp`)
  try {
    await files.write(temporary, data)
    await moveOver(files, temporary, path)
  } catch (error) {
    await files.unlink(temporary).catch(() => {})
    throw error
  }
}

/** Call this before reading a file that `replaceFile` writes: after a crash, possibly only its backup is left. */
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
  // Windows doesn't replace a file that another program has open, but may allow to rename it.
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

/** Path of a hidden file in the same folder: the backup of "Workouts/12.txt" is "Workouts/.12.bak". */
const beside = (path: string, kind: string) => path.replace(/([^/]+?)(\.\w+)?$/, `.$1.${kind}`)
