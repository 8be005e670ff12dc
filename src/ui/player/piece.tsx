import { Component, type ContextType, type ReactNode } from 'react'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'

/** Error boundary around a part of the player's screen. If it can't be rendered, its place stays empty, and the ride goes on. */
export class Piece extends Component<{ name: string; children: ReactNode }, { hasFailed: boolean }> {
  static override contextType = ScreenServicesContext
  static getDerivedStateFromError = () => ({ hasFailed: true })

  declare context: ContextType<typeof ScreenServicesContext>
  override state = { hasFailed: false }

  override componentDidCatch(error: Error) {
    this.context.logger('WorkoutPlayer').logWithIndexing(`${this.props.name} can't be shown`, error)
  }

  override render() {
    return this.state.hasFailed ? null : this.props.children
  }
}
