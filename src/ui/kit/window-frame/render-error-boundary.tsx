import { observer } from 'mobx-react-lite'
import { Component, type ContextType, type ErrorInfo, type ReactNode } from 'react'
import { reportError } from '../../../core/background-errors'
import { describeError } from '../../../core/logging/errors'
import { translate } from '../../../members/locale/catalog'
import { Button, fadeIn } from '../buttons'
import { kitElement } from '../kit-element'
import { Layer } from '../layers/layer'
import { Heading, Paragraph } from '../text'
import { AppThemeProvider } from '../theme/app-theme-provider'
import { colorPalette, defaultSurfaceColor } from '../tokens'
import { messages } from './messages'
import { ScreenServicesContext } from './screen-services'

export interface RenderErrorBoundaryProps {
  /** Name by which the log calls the part of the window that has failed. */
  tag: string
  /** Keeps errors of this part out of the searchable log and out of the crash reports. */
  withoutIndexing?: boolean
  /** Called when the member closes the error's dialog, to remove the failed part. Without it, the previous screen opens. */
  onDismissError?: () => void
  actionText?: string
  children?: ReactNode
}

/** Catches errors of components that fail to render, and shows a dialog in place of these components. The rest of the window goes on. */
export class RenderErrorBoundary extends Component<RenderErrorBoundaryProps, { hasFailed: boolean }> {
  static override contextType = ScreenServicesContext
  static getDerivedStateFromError = () => ({ hasFailed: true })

  declare context: ContextType<typeof ScreenServicesContext>
  override state = { hasFailed: false }
  #stopListening = () => {}

  override componentDidMount() {
    this.#stopListening = this.context.onNavigation(this.#reset)
  }

  override componentWillUnmount() {
    this.#stopListening()
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    const { tag, withoutIndexing } = this.props
    const line = `Rendering a component failed: ${describeError(error)}${componentStack ?? ''}`
    const logger = this.context.logger(tag)
    if (withoutIndexing) logger.logWithoutIndexing(line)
    else {
      logger.logWithIndexing(line)
      reportError(error)
    }
    this.context.trackPageView('something_went_wrong')
  }

  override render() {
    const { actionText, children } = this.props
    return this.state.hasFailed ? <ErrorDialog actionText={actionText} onClick={this.#dismiss} /> : children
  }

  readonly #dismiss = () => {
    const { onDismissError } = this.props
    if (onDismissError) onDismissError()
    else this.context.goBack('/calendar')
    this.#reset()
  }

  readonly #reset = () => this.setState({ hasFailed: false })
}

const ErrorDialog = observer(({ actionText = translate(messages.goBack), onClick }: { actionText?: string; onClick: () => void }) => (
  <AppThemeProvider>
    <Overlay holdsFocus>
      <Dialog role="alertdialog" aria-modal tabIndex={-1} aria-labelledby="render-error-title" aria-describedby="render-error-text">
        <Heading id="render-error-title" level={4} tag="h2">
          {translate(messages.somethingWentWrong)}
        </Heading>
        <Paragraph id="render-error-text">{translate(messages.anErrorHasOccurred)}</Paragraph>
        <Button level="large" onClick={onClick}>
          {actionText}
        </Button>
      </Dialog>
    </Overlay>
  </AppThemeProvider>
))

const Overlay = kitElement(Layer)({
  position: 'fixed',
  inset: 'var(--title-bar-height, 0px) 0 0',
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  background: 'rgba(0,0,0,0.5)',
  animation: `${fadeIn} 100ms`,
})

const Dialog = kitElement('div')(({ theme }) => ({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  gap: 24,
  boxSizing: 'border-box',
  width: '90%',
  maxWidth: 600,
  maxHeight: '80vh',
  padding: 40,
  overflow: 'auto',
  textAlign: 'center',
  background: colorPalette[defaultSurfaceColor(theme.mode)],
}))
