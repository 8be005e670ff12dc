const seconds = 5

export const nextFrame = () => new Promise<number>(requestAnimationFrame)

/** Runs in a page: calls the function `work` in each animation frame for some seconds, and returns the frame rate. */
export async function framesWhile(work: (frame: number, elapsed: number) => void = () => {}): Promise<number> {
  // The first animation frames aren't counted, as they draw new content.
  for (let drawn = 0; drawn < 5; drawn++) await nextFrame()
  const start = await nextFrame()
  let frames = 0
  for (let now = start; now < start + seconds * 1000; now = await nextFrame()) work(frames++, now - start)
  return frames / seconds
}
