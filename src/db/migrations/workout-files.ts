import type { FileSystem } from '../../core/files/file-system'
import { coursePointsText, readWorkoutText, splitWorkoutText } from '../../domain/workouts/workout-text'
import { type Migration, MigrationKind } from './migration'

export interface WorkoutFiles {
  fileSystem: Pick<FileSystem, 'exists' | 'getFiles' | 'isFile' | 'readOffset' | 'readRaw' | 'resolve'>
  encryption: {
    encryptFile(path: string): Promise<unknown>
    decryptBuffer(bytes: Uint8Array): Promise<Uint8Array>
  }
}

const folder = 'Workouts'
const plainStart = '[COURSE'

export const workoutFileMigrations = ({ fileSystem, encryption }: WorkoutFiles): Migration[] => [
  {
    kind: MigrationKind.DesktopOnly,
    timestamp: 1559062798037,
    name: 'EncryptWorkoutFiles',
    async up() {
      if (!(await fileSystem.exists(folder))) return
      await eachFile(await fileSystem.getFiles(folder), async (name) => {
        const path = await fileSystem.resolve(`${folder}/${name}`)
        if (!(await fileSystem.isFile(path))) return
        if ((await fileSystem.readOffset(path, plainStart.length, 0)) === plainStart) await encryption.encryptFile(path)
      })
    },
  },
  // One release shipped catalogue workouts whose course (the target power over time) was missing in the database. It's read from the
  // workouts' files; workouts without a file get it with the next sync.
  {
    kind: MigrationKind.Both,
    timestamp: 1611603971006,
    name: 'FixCoursePoints',
    async up(connection) {
      const workouts = await connection.readStatement("SELECT id FROM Workout WHERE coursePoints = '' AND memberId = 1")
      await eachFile(workouts, async ({ id }) => {
        const path = `${folder}/${id}.txt`
        if (!(await fileSystem.exists(path))) return
        const text = new TextDecoder().decode(await encryption.decryptBuffer(await fileSystem.readRaw(path)))
        const { sparsePoints } = readWorkoutText(splitWorkoutText(text))
        await connection.executeStatement('UPDATE Workout SET coursePoints = ? WHERE id = ?', [coursePointsText(sparsePoints), id])
      })
    },
  },
]

/**
 * Calls `work` for each file, for sixteen at a time, because the system limits the number of open files. After a failure the others are
 * still processed; then the first error is thrown.
 */
async function eachFile<T>(files: readonly T[], work: (file: T) => Promise<void>) {
  const rest = files.values()
  const failures: unknown[] = []
  const worker = async () => {
    for (const file of rest) await work(file).catch((error) => failures.push(error))
  }
  await Promise.all(Array.from({ length: 16 }, worker))
  if (failures.length) throw failures[0]
}
