/*
 * Checks that links pass allowed addresses to the machine's `invoke`, take their colour from the
 * surface around them and obey the mouse and the keyboard. One mocked `invoke` serves all tests,
 * so its calls add up until a test clears them.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { type Machine, useMachine } from '../../platform/machine'
import { renderScene } from './gallery/render-scene'
import { ExternalLink, openExternalUrl, TextLink } from './links'
import { SurfaceTheme } from './theme/theme-provider'
import { ThemeMode } from './tokens'

const invoke = vi.fn(async (..._request: unknown[]) => {})
useMachine({ invoke } as unknown as Machine)

test('An address opens outside of the application if it is allowed', async () => {
  const warn = vi.fn()
  expect(openExternalUrl('/help', 'https://glimmerfenn.example/app', warn)).toBe(true)
  expect(invoke).toHaveBeenLastCalledWith('open-external-url', 'https://glimmerfenn.example/help')
  expect(openExternalUrl('file:///etc/passwd', undefined, warn)).toBe(false)
  expect(warn).toHaveBeenLastCalledWith('Refused to open an external URL outside the allowlist: file:///etc/passwd')
  // Only the next call fails. `openExternalUrl` returns true before the failure is known, so the
  // warning that follows has to be polled for.
  invoke.mockRejectedValueOnce(new Error('no browser'))
  expect(openExternalUrl('https://a.example', undefined, warn)).toBe(true)
  await expect.poll(() => warn.mock.lastCall?.[0]).toContain('Could not open https://a.example externally: Error: no browser')
})

test('A link takes its colour from the surface that it is on, not from the window', async () => {
  const screen = await renderScene(
    () => (
      <SurfaceTheme mode={ThemeMode.Dark}>
        <ExternalLink href="https://a.example" text="On a dark dialog" />
      </SurfaceTheme>
    ),
    { mode: ThemeMode.Light },
  )
  // The scene itself is light, so this pale text colour can only come from the dark
  // `SurfaceTheme`.
  expect(getComputedStyle(screen.getByRole('link').element()).color).toBe('rgb(250, 250, 250)')
})

test('Links react to the mouse and the keyboard, unless they are disabled', async () => {
  const onClick = vi.fn()
  const screen = await renderScene(() => (
    <>
      <ExternalLink href="https://a.example" text="Enabled" onClick={onClick} />
      <ExternalLink href="https://b.example" text="Disabled" onClick={onClick} disabled />
      <TextLink href="https://c.example" text="With icon" />
    </>
  ))
  invoke.mockClear()
  await userEvent.click(screen.getByRole('link', { name: 'Enabled' }))
  for (const _ of screen.getByRole('link').all()) {
    await userEvent.tab()
    await userEvent.keyboard('{Enter>3/}')
  }
  await userEvent.click(screen.getByRole('link', { name: 'Disabled' }), { force: true })
  expect(invoke.mock.calls.map(([, address]) => address)).toEqual(['https://a.example', 'https://c.example'])
  expect(onClick).toHaveBeenCalledTimes(1)
})
