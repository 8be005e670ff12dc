/**
 * Ignores errors when this process prints something. The terminal that shows the lines may have been closed; then each line would cause an
 * error, and so would the report of that error.
 */
export function outliveReaders() {
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
}
