export const power = {
  /** The display stays on until the answered function is called. */
  keepAwake(): () => void {
    throw new Error('not built yet')
  },

  /** Since the last key or mouse movement; 0 during the first minute. */
  idleSeconds(): number {
    throw new Error('not built yet')
  },
}
