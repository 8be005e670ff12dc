/*
 * Shows the update banner during a download and when the update is ready, by giving it a container
 * with a partial update service.
 */
import { useState } from 'react'
import { fill, newContainer } from '../../../core/services'
import { AppUpdateService } from '../../shell/updates'
import { ServicesContext } from '../../shell/use-view-model'
import { standIn } from '../devices/test-devices'
import { UpdateBanner } from './update-banner'

const Told = ({ update }: { update: Partial<AppUpdateService> }) => {
  const [services] = useState(() => fill(newContainer(), [standIn(AppUpdateService, update)]))
  return (
    <ServicesContext value={services}>
      <UpdateBanner />
    </ServicesContext>
  )
}

/**
 * The banner rounds down, so 37.9 is shown as 37%.
 */
export const Downloading = () => <Told update={{ updateAvailable: true, updateProgress: { percent: 37.9 } as never }} />
export const Ready = () => <Told update={{ updateAvailable: true, updateReady: true, restartAndUpdate() {} }} />
