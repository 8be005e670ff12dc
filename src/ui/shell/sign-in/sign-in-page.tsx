/*
 * Draws the sign-in window from a view model and switches between two views, the form and a
 * loading overlay. Typed text goes to the view model through `updateModel`, and submitting the
 * form calls its `logIn`. Nothing is handed back directly: the outcome shows up as changed
 * observables, which make the observer components render again. The page can also be drawn from
 * `emptySignInPage`, before there are any services, and `LoginWindowRoot` then swaps in the real
 * objects.
 */
import styled from '@emotion/styled'
import { observer } from 'mobx-react-lite'
import { type FormEvent, type ReactNode, use, useEffect, useState } from 'react'
import type { DesktopLinkProvider } from '../../../api/links'
import type { SystemInfoProvider } from '../../../core/system-info'
import { closeWindow } from '../../../core/window-calls'
import { translate } from '../../../members/locale/catalog'
import { Button, fadeIn } from '../../kit/buttons'
import { TextInput } from '../../kit/fields/text-input'
import { WarningIcon } from '../../kit/icons/icons'
import { Logo } from '../../kit/icons/logo'
import { InlineElementText } from '../../kit/inline-element-text'
import { kitElement } from '../../kit/kit-element'
import { ExternalLink } from '../../kit/links'
import { modalStore } from '../../kit/modal/modal-store'
import { Paragraph } from '../../kit/text'
import { BlurInBackground } from '../../kit/window-frame/backgrounds'
import { LoadingOverlay } from '../../kit/window-frame/loading-overlay'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { messages } from './messages'
import type { SignInViewModel } from './sign-in-view-model'

export interface SignInPageProps {
  /**
   * Names just the members that the page uses, so a plain object such as the one in
   * `emptySignInPage` fits as well. `updateModel` is declared anew with an `unknown` result,
   * because the real one returns something to chain calls on and the empty one returns nothing.
   */
  viewModel: Pick<SignInViewModel, 'username' | 'password' | 'errorMessage' | 'loadingMessages' | 'isBusy' | 'loggingIn' | 'logIn'> & {
    updateModel(field: 'username' | 'password', value: string): unknown
  }
  links: Pick<DesktopLinkProvider, 'forgotUsernameUrl' | 'resetPasswordUrl' | 'signupUrl'>
  systemInfo: Pick<SystemInfoProvider, 'isUnsupportedOs' | 'displayableVersion'>
}

/**
 * `isBusy` is true during a sign-in with stored credentials and also once a member is signed in,
 * so the overlay covers the wait for the main window, too. A sign-in from the form sets
 * `loggingIn` instead, which leaves the form in place.
 */
export const SignInPage = observer((props: SignInPageProps) => {
  const isSettled = useSettled()
  // Until the page has settled, the form is rendered even if the view model is busy. If a stored
  // sign-in fails after 100 ms, the form simply stays. If it fails after 400 ms, the overlay
  // replaces the form at 250 ms and a new form is mounted at 400 ms, with its fade-in and focus
  // starting over.
  if (!props.viewModel.isBusy || !isSettled) return <SignInForm {...props} />
  return <LoadingOverlay loadingMessages={props.viewModel.loadingMessages} />
})

/**
 * The form calls the link functions while it renders, so the empty page needs functions here, too.
 */
const noAddress = () => ''

/** The page as it looks before its program has loaded. */
export const emptySignInPage: SignInPageProps = {
  viewModel: {
    username: '',
    password: '',
    errorMessage: '',
    loadingMessages: [],
    isBusy: false,
    loggingIn: false,
    // There is nowhere to keep text yet. `LoginWindowRoot` reads what has been typed from the
    // input elements when it creates the real view model.
    updateModel() {},
    logIn() {},
  },
  links: { forgotUsernameUrl: noAddress, resetPasswordUrl: noAddress, signupUrl: noAddress },
  systemInfo: { isUnsupportedOs: false, displayableVersion: '' },
}

/**
 * Returns true after a quarter of a second. The form fades in only then, as most members are signed in with stored credentials and needn't
 * see it.
 */
function useSettled() {
  // Has to start as false, so that the first render gives the form and matches the elements
  // already on the page.
  const [isSettled, setSettled] = useState(false)
  // Runs once for each mounted page, not for each sign-in. After the first 250 ms, a busy view
  // model brings up the overlay at once.
  useEffect(() => {
    const timer = setTimeout(() => setSettled(true), 250)
    // Stops the timer if the page goes away earlier, so that it doesn't set the state of an
    // unmounted component.
    return () => clearTimeout(timer)
  }, [])
  return isSettled
}

const SignInForm = observer(({ viewModel, links, systemInfo }: SignInPageProps) => {
  // Reading the observables during the render is what subscribes this observer to them.
  const { username, password, errorMessage } = viewModel
  // Depends on `systemInfo` because the first render gets the object of the empty page, where
  // `isUnsupportedOs` is false. The check must run again when the real provider arrives, or the
  // dialog would never open.
  useEffect(() => {
    if (systemInfo.isUnsupportedOs) modalStore.openModal(unsupportedSystem)
  }, [systemInfo])
  // Has no check for empty fields. It relies on the button: browsers don't submit a form by Enter
  // while its submit button is disabled.
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    viewModel.logIn()
  }
  // The ids `user-name` and `enter-password` are also used by `typedInto` in `LoginWindowRoot`, so
  // they must change together. The automatic margins of the first column centre the panel in the
  // free space and push the second column to the bottom.
  return (
    <Screen>
      <BlurInBackground />
      <Content>
        <Column delay={900} style={{ marginBlock: 'auto' }}>
          <Panel>
            <Logo variant="badge" size={110} color="white" />
            <Form onSubmit={submit}>
              <ErrorLine>
                {errorMessage && (
                  <>
                    <WarningIcon size={16} color="errorDark" />
                    <Paragraph role="alert" color="white" weight="semibold">
                      {errorMessage}
                    </Paragraph>
                  </>
                )}
              </ErrorLine>
              <TextInput
                id="user-name"
                data-testid="usernameInput"
                label={translate(messages.username)}
                placeholder={translate(messages.usernamePlaceholder)}
                value={username}
                onChange={({ target }) => viewModel.updateModel('username', target.value)}
                autoFocus
                {...typedAsItIs}
              />
              <TextInput
                id="enter-password"
                data-testid="passwordInput"
                type="password"
                label={translate(messages.password)}
                placeholder={translate(messages.passwordPlaceholder)}
                value={password}
                onChange={({ target }) => viewModel.updateModel('password', target.value)}
                {...typedAsItIs}
              />
              <Button data-testid="loginButton" level="large" disabled={!username || !password} isLoading={viewModel.loggingIn}>
                {translate(messages.logIn)}
              </Button>
            </Form>
            <Paragraph color="white">
              <InlineElementText
                id={messages.forgot}
                components={[
                  <SiteLink key="username" id="forgotUsernameLink" href={links.forgotUsernameUrl()} counted="forgot_username" />,
                  <SiteLink key="password" id="forgotPasswordLink" href={links.resetPasswordUrl()} counted="forgot_password" />,
                ]}
              />
            </Paragraph>
          </Panel>
        </Column>
        <Column delay={1100}>
          <Paragraph color="white">
            {translate(messages.notAMember)}{' '}
            <SiteLink id="signUpLink" href={links.signupUrl()} counted="sign_up">
              {translate(messages.signUp)}
            </SiteLink>
          </Paragraph>
          <Paragraph level="micro" color="white">
            {translate(messages.version)} {systemInfo.displayableVersion}
          </Paragraph>
        </Column>
      </Content>
    </Screen>
  )
})

/**
 * Keeps browser and on-screen keyboard from suggesting, capitalizing or marking text that must be
 * sent exactly as typed.
 */
const typedAsItIs = { autoComplete: 'off', autoCapitalize: 'none', spellCheck: false }

/**
 * Dialog that says that the operating system is too old. Each of its texts is an observer, as the dialog itself isn't rendered again when
 * the language changes.
 */
const unsupportedSystem = {
  isStatic: true,
  showCloseIcon: false,
  basicModalProps: {
    title: <InlineElementText id={messages.unsupportedSystem} />,
    text: <InlineElementText id={messages.unsupportedSystemText} />,
    primaryButton: { content: <InlineElementText id={messages.gotIt} />, onClick: () => void closeWindow() },
  },
}

interface SiteLinkProps {
  id: string
  href: string
  /** Name under which the usage statistics count clicks on the link. */
  counted: string
  /**
   * Left out for the two links in `messages.forgot`, whose text comes from between the numbered
   * tags of the message.
   */
  children?: ReactNode
}

const SiteLink = ({ id, href, counted, children }: SiteLinkProps) => {
  const { trackClick } = use(ScreenServicesContext)
  return (
    <WideLink automationId={id} href={href} level="medium" color="white" onClick={() => trackClick(counted)}>
      {children}
    </WideLink>
  )
}

/** Link that is easier to hit with wet fingers, as the area around its text can be clicked, too. */
const WideLink = styled(ExternalLink)({
  position: 'relative',
  fontWeight: 'bold',
  '&::after': { content: '""', position: 'absolute', inset: '-11px -8px' },
})

/**
 * `minHeight: 0` lets this flex item become smaller than its content. Otherwise it would grow with
 * large text, and `Content` would never need to scroll.
 */
const Screen = kitElement('div')({ position: 'relative', flex: 1, display: 'flex', flexDirection: 'column', minHeight: 0 })

/** Main part of the page. It gets a scroll bar if the text is very large. */
const Content = kitElement('main')({
  position: 'relative',
  flex: 1,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  boxSizing: 'border-box',
  padding: 24,
  overflow: 'auto',
})

/**
 * The fill mode `backwards` applies the first frame of the fade during the delay, so a column
 * doesn't show up early and then vanish. The panel's fade runs from 900 to 1200 ms, the sign-up
 * line's from 1100 to 1400 ms. The media query has to follow `animation`, as that shorthand sets
 * the delay, too. `Panel` adds its padding outside the 320 pixels, which makes it 368 wide and
 * leaves the fields the full 320.
 */
const Column = kitElement('div')<{ delay: number }>(({ delay }) => ({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  width: 320,
  '& > p': { textAlign: 'center' },
  animation: `${fadeIn} 300ms ${delay}ms backwards`,
  '@media (prefers-reduced-motion: reduce)': { animationDelay: '0ms' },
}))

/**
 * Needs its full width, as `Panel` centres its children and would otherwise shrink the form to its
 * content.
 */
const Form = kitElement('form')({ display: 'flex', flexDirection: 'column', gap: 16, width: '100%', marginBlock: '8px 16px' })

/** Line for an error message. It always has room for two lines, so that the button below doesn't move when an error appears. */
const ErrorLine = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 12, minHeight: 48, paddingBlock: 8 })

/** Panel over the background picture. It's dark enough to make text legible on any part of the picture. */
const Panel = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  boxSizing: 'content-box',
  width: '100%',
  padding: '32px 24px 24px',
  borderRadius: 4,
  background: 'rgba(21,21,21,0.7)',
})
