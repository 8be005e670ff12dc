/**
 * Whoever reads what this process prints may end before it: a terminal, a launcher. Each line would then be a failure, and a line
 * about that failure the next.
 */
export function outliveReaders() {
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
}
