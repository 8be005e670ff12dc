/*
 * Draws the sensitivity meter, raises the gain once and checks where its grey and green bars lie.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { renderScene } from '../../kit/gallery/render-scene'
import { InputSensitivityMeter } from './input-sensitivity'
import { WithMedia } from './test-devices'

test('The meter is green where a change of the level exceeds the sensitivity', async () => {
  const screen = await renderScene(() => {
    const [gain, change] = useState(30)
    return (
      <WithMedia>
        <div style={{ width: 400 }}>
          <InputSensitivityMeter gain={gain} />
        </div>
        <button type="button" onClick={() => change(gain + 12)}>
          Louder
        </button>
      </WithMedia>
    )
  })
  await screen.getByRole('button').click()
  const placeOf = (name: string) => {
    const { left, width } = getComputedStyle(screen.getByTestId(name).element())
    return [left, width]
  }
  // The gain goes from 30 to 42, a change of 12 on a scale of 20 over 400 pixels. The sensitivity
  // of 5 ends the grey bar at 100 pixels, and the other 7 make a green bar of 140.
  await expect
    .poll(() => [placeOf('quietChange'), placeOf('loudChange')])
    .toEqual([
      ['0px', '100px'],
      ['100px', '140px'],
    ])
})
