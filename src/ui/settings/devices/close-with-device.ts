import { reaction } from 'mobx'
import { useEffect } from 'react'
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import { useSidePanelService } from '../../kit/side-panel/side-panel-context'

/** Closes the side panel when the rider disconnects the device. A lost connection alone leaves it open. */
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
