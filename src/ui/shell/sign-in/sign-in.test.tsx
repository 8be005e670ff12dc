/*
 * Tests the sign-in page in a browser together with its real view model and message bus. Only the
 * services behind them are replaced, by observable objects and mock functions. The mocked `logIn`
 * changes nothing, so the tests play the login service themselves: they set its status and error
 * and publish the messages, then check what the page shows.
 */
import { observable, runInAction } from 'mobx'
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { MessageBus } from '../../../core/bus/message-bus'
import { MessageType } from '../../../core/bus/message-type'
import { Locale } from '../../../enums/member'
import { RequestStatus } from '../../../enums/services'
import { i18n } from '../../../members/locale/catalog'
import { MainWindowError } from '../../../members/login-service'
import { renderScene } from '../../kit/gallery/render-scene'
import { SignInPage } from './sign-in-page'
import { SignInViewModel } from './sign-in-view-model'

// The active language is shared by the tests, and the second one switches to German. The others
// find fields by their English labels.
afterEach(() => i18n.activate(Locale.English))

const links = { forgotUsernameUrl: () => '/username', resetPasswordUrl: () => '/password', signupUrl: () => '/signup' }
const systemInfo = { isUnsupportedOs: false, displayableVersion: '1.2.3.4' }

async function open() {
  const logIn = vi.fn(async () => {})
  // Has to be observable. Otherwise neither the computed `errorMessage` nor the page would notice
  // when a test changes a property.
  const login = observable({ status: RequestStatus.None, error: null as unknown, isLoggedIn: false, autoLoggingIn: false, logIn })
  const online = observable({ isOnline: true })
  const refreshLanguage = vi.fn(async () => {})
  const bus = new MessageBus()
  const viewModel = new SignInViewModel(login, online, { refreshLanguage }, bus)
  const screen = await renderScene(() => <SignInPage viewModel={viewModel} links={links} systemInfo={systemInfo} />)
  return { screen, login, online, logIn, refreshLanguage, bus, viewModel, button: screen.getByRole('button') }
}

test("A member can sign in by keyboard alone, and a second Enter doesn't sign in again", async () => {
  const { screen, login, logIn, button, bus, refreshLanguage } = await open()
  await expect.element(screen.getByLabelText('Username/Email')).toHaveFocus()
  // The password is still empty here, so this Enter must not submit anything. The list of calls
  // below proves it, as it holds just the later one.
  await userEvent.keyboard('ana{Enter}')
  await expect.element(button).toBeDisabled()
  await userEvent.keyboard('{Tab}Ketten blatt{Enter}')
  expect(logIn.mock.calls).toEqual([['ana', 'Ketten blatt']])
  // Stands for a request under way: `loggingIn` becomes true, and the next Enter must not add a
  // second call.
  runInAction(() => (login.status = RequestStatus.Pending))
  await userEvent.keyboard('{Enter}')
  expect(logIn).toHaveBeenCalledTimes(1)
  // The focus must stay in the field while the button shows that it's loading.
  await expect.element(screen.getByLabelText('Password')).toHaveFocus()

  // Being signed in makes `isBusy` true, which replaces the form with the overlay.
  runInAction(() => Object.assign(login, { status: RequestStatus.Success, isLoggedIn: true }))
  await expect.element(screen.getByText('Signing You In...')).toBeVisible()
  // The member is still signed in at this point, so the overlay stays and just its lines
  // disappear.
  await bus.publish({ type: MessageType.FirstRender })
  await expect.element(screen.getByText('Signing You In...')).not.toBeInTheDocument()
  // Ends `isBusy`, so the form is mounted again. The message after it makes the view model clear
  // both fields.
  runInAction(() => Object.assign(login, { status: RequestStatus.None, isLoggedIn: false }))
  await bus.publish({ type: MessageType.RequestLogout })
  expect(refreshLanguage).toHaveBeenCalledOnce()
  await expect.element(screen.getByLabelText('Username/Email')).toHaveValue('')
  await expect.element(screen.getByLabelText('Password')).toHaveValue('')
})

test('The line above the fields shows the error in the language of the window', async () => {
  const { screen, login, online, viewModel } = await open()
  // Sets the two inputs of `errorMessage`, the password last sent and the error, and returns the
  // resulting text.
  const line = (password: string, error: unknown) => {
    viewModel.updateModel('submittedPassword', password)
    runInAction(() => (login.error = error))
    return viewModel.errorMessage
  }
  const refused = 'The username or password you entered is incorrect. Please try again.'
  const unsupported = 'Your password has characters that are not supported. Please change it on our website.'
  // The letter ä has code 228, within the supported 255, so status 401 counts as a wrong password.
  // Status 502 has no text of its own and gets the general one.
  expect([401, 404, 500, 502].map((status) => line('pässword', { status }))).toEqual([
    refused,
    'The sign-in service could not be found. Please try again later.',
    'The server has a problem at the moment. Please try again later.',
    'Something went wrong, please try again.',
  ])
  // An emoji lies beyond the supported characters, but that matters for status 401 alone.
  expect([line('😀', { status: 500 }), line('😀', { status: 401 })]).toEqual([expect.stringContaining('The server'), unsupported])
  // An ordinary error has no `status` and falls through to the general text.
  expect(line('', new Error('The disk is full'))).toBe('Something went wrong, please try again.')

  const alert = screen.getByRole('alert')
  // Being offline takes precedence over the error that is still set from the line above.
  runInAction(() => (online.isOnline = false))
  await expect.element(alert).toHaveTextContent('No Internet - Please connect to the internet.')
  // A main window that failed to open is reported even while offline.
  expect(line('', new MainWindowError())).toBe('GlimmerFenn could not open. Please log in again, or restart it.')
  // With no error left, the offline text remains, and it must follow the change of language
  // without a new sign-in.
  runInAction(() => (login.error = null))
  i18n.activate(Locale.German)
  await expect.element(alert).toHaveTextContent('Kein Internet')
  await expect.element(screen.getByRole('button', { name: 'Anmelden' })).toBeVisible()
})
