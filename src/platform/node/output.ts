/**
 * Ignores errors of this process's output. The terminal or launcher that reads it may end first; then each printed line would fail,
 * and so would each line about that failure.
 */
export function outliveReaders() {
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
}
