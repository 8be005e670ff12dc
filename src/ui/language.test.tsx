import { expect, onTestFinished, test } from 'vitest'
import { Locale } from '../enums/member'
import { i18n } from '../members/locale/catalog'
import { Data } from './calendar/cards/card-figures'
import { StartTimePicker } from './kit/fields/select/start-time-picker'
import { renderScene } from './kit/gallery/render-scene'
import { LiveSensorValues } from './kit/sensors/live-sensor-values'

test('Numbers, times of day and durations follow another language at once', async () => {
  onTestFinished(() => i18n.activate(Locale.English))
  const { container } = await renderScene(() => (
    <>
      <LiveSensorValues device={{ supportsSpeed: true, speed: 30.5 } as any} member={{ isMetric: true }} />
      <StartTimePicker value={18.5 * 3_600_000} onChange={() => {}} />
      <Data.DurationValue hh="02" mm="00" ss="05" />
    </>
  ))
  const shows = (...texts: string[]) => expect.poll(() => texts.filter((text) => !container.textContent.includes(text))).toEqual([])
  await shows('30.5 kph', '6:30 pm', '2 hours 5 seconds')
  i18n.activate(Locale.Russian)
  await shows('30,5 км/ч', '18:30', '2 часа 5 секунд')
})
