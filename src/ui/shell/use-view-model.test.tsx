import { expect, onTestFinished, test, vi } from 'vitest'
import { fill, given, newContainer, one, ready } from '../../core/services'
import { renderScene } from '../kit/gallery/render-scene'
import { ServicesContext, useService, useViewModel, withScopedContainer } from './use-view-model'

const log: string[] = []
let finishInit: () => void

class Outer {
  name = 'window'
}

class Model {
  constructor(
    readonly outer: Outer,
    readonly number: number,
  ) {
    log.push('made')
  }

  init(topic: string) {
    log.push(topic)
    return new Promise<void>((resolve) => (finishInit = resolve))
  }

  dispose() {
    log.push('disposed')
  }
}

const model = one(Model, [Outer, given(7)])
const Inner = () => `, ${useService(Model).number}`
const Screen = withScopedContainer(({ topic }: { topic: string }) => {
  const [{ outer }, isLoading] = useViewModel(model, topic)
  return (
    <p>
      {outer.name} {isLoading ? 'loads' : 'is ready'}
      <Inner />
    </p>
  )
})

test("A screen keeps its view model while it's shown, and gets a new one the next time", async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  onTestFinished(() => void vi.restoreAllMocks())
  const services = fill(newContainer(), [ready(new Outer(), Outer)])
  const scene = () => (
    <ServicesContext value={services}>
      <Screen topic="trainers" />
    </ServicesContext>
  )
  const screen = await renderScene(scene)
  await expect.element(screen.getByText('window loads, 7')).toBeVisible()
  finishInit()
  await expect.element(screen.getByText('window is ready, 7')).toBeVisible()
  await screen.unmount()
  await renderScene(scene)
  expect(log).toEqual(['made', 'trainers', 'disposed', 'made', 'trainers'])
  expect(services.isBound(Model)).toBe(false)
})
