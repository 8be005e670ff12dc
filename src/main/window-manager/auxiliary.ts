import type { MainMessageBus } from '../../core/bus/main-message-bus'
import type { RaygunNodeErrorHandler } from '../../core/crash-reports'
import type { TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import type { Ipc } from '../../platform/ipc'
import type { Window } from '../../platform/window'
import type { WorkoutStartCoordinator } from '../sync-worker/workout-start-coordinator'

/** What the progress window tells the user. */
export enum InstallFinishingType {
  Install = 0,
  Update = 1,
}

/** Opens the windows beside login and main. A service of the main process: `one(AuxiliaryWindows, […])`. */
export class AuxiliaryWindows {
  constructor(
    _messageBus: MainMessageBus,
    _ipc: Pick<Ipc, 'on' | 'atStart'>,
    _workoutStarts: WorkoutStartCoordinator,
    _loggers: TaggedLoggerFactory,
    _crashReports: Pick<RaygunNodeErrorHandler, 'handleError'>,
  ) {}

  /** Never shown. */
  createBackgroundWindow(_role: 'sync' | 'bus', _devTools = false): Window {
    throw new Error('not built yet')
  }

  createDetachedModalWindow(_mainWindow: Window): Window {
    throw new Error('not built yet')
  }

  /** Does nothing while one is open. */
  createFloatingTextOverlay(_parent: Window, _shown: () => void) {}
  closeFloatingTextOverlay() {}
  get floatingTextOverlay(): Window | undefined {
    return undefined
  }

  /** Does nothing while one is open. */
  createFinalizeInstallWindow(_type: InstallFinishingType) {}
  closeFinalizeInstallWindow() {}
}
