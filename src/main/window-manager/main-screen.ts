import type { MainMessageBus } from '../../core/bus/main-message-bus'
import type { RaygunNodeErrorHandler } from '../../core/crash-reports'
import type { Window } from '../../platform/window'
import type { AuxiliaryWindows } from './auxiliary'

export enum WindowDisplayMode {
  Normal = 0,
  Minimal = 1,
}

/** Switches the main window between its normal size and the strip at the screen's lower edge. One for each main window. */
export class MainScreenService {
  mode = WindowDisplayMode.Normal

  constructor(
    _mainWindow: Window,
    _detachedModal: Window,
    _messageBus: MainMessageBus,
    _auxiliary: AuxiliaryWindows,
    _crashReports: Pick<RaygunNodeErrorHandler, 'handleError'>,
    _modeChanged: (mode: WindowDisplayMode) => void,
  ) {}

  setMinimal() {}
  setNormal(_restoreFullScreen = true) {}
  /** `source` says who asked, for crash reports. */
  showDetachedModal(_source: string) {}
  closeDetachedModalWindow(_source: string) {}
  dispose() {}
}
