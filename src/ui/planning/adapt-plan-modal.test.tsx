import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { renderScene } from '../kit/gallery/render-scene'
import { ModalStore } from '../kit/modal/modal-store'
import { ModalStoreHost } from '../kit/modal/modal-store-host'
import { planDialogsIn } from './adapt-plan-modal'

test("The question can be answered only once, or again after a failure, and a late answer doesn't close the next question", async () => {
  const modals = new ModalStore()
  const dialogs = planDialogsIn(modals, () => 'https://example.com/help')
  let end!: (error?: Error) => void
  const primaryAction = vi.fn(() => new Promise<void>((resolve, reject) => (end = (error) => (error ? reject(error) : resolve()))))
  const texts = { planName: 'Hills <1>', currentEnd: '06-07-2026', newEnd: '06-21-2026' }
  const ask = () => {
    const close = dialogs.adaptPlan({ isDelete: false, wouldExtendPlan: true, ...texts, primaryAction, secondaryAction: () => close() })
    return close
  }
  const answered = ask()
  const screen = await renderScene(() => <ModalStoreHost store={modals} />)
  const dialog = screen.getByRole('dialog', { name: 'Add Event to Plan?' })
  await expect.element(dialog).toHaveTextContent('extend your plan Hills <1> to include this event?')

  const yes = screen.getByRole('button', { name: 'Yes' })
  const no = screen.getByRole('button', { name: 'No', exact: true })
  await userEvent.click(yes)
  await expect.element(yes).toBeDisabled()
  await expect.element(no).toBeDisabled()
  end(new Error('The service is away'))
  await expect.element(yes).toBeEnabled()
  expect(primaryAction).toHaveBeenCalledOnce()

  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()

  ask()
  answered()
  await expect.element(dialog).toBeVisible()
})
