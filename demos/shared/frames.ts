const seconds = 5

export const nextFrame = () => new Promise<number>(requestAnimationFrame)

/** In a page: frames a second while each of them does this. */
export async function framesWhile(work: (frame: number, elapsed: number) => void = () => {}): Promise<number> {
  // The first ones draw what is new.
  for (let drawn = 0; drawn < 5; drawn++) await nextFrame()
  const start = await nextFrame()
  let frames = 0
  for (let now = start; now < start + seconds * 1000; now = await nextFrame()) work(frames++, now - start)
  return frames / seconds
}
