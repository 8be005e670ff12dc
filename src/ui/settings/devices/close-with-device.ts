import { reaction } from 'mobx'
import { useEffect } from 'react'
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import { useSidePanelService } from '../../kit/side-panel/side-panel-context'

/** Closes the side panel once its device is no longer wanted. A lost link alone leaves it open. */
export function useCloseWithDevice(device: DeviceViewModel) {
  const { closeSidePanel } = useSidePanelService()
  useEffect(
    () =>
      reaction(
        () => device.stateShowsUserIntentToConnect,
        (isWanted) => !isWanted && closeSidePanel(),
      ),
    [device, closeSidePanel],
  )
}
