import { observer } from 'mobx-react-lite'
import { InlineNotification } from '../../kit/feedback/inline-notification'
import { kitElement } from '../../kit/kit-element'
import { LoadingSpinner } from '../../kit/spinner'
import { oneLine } from '../../kit/text'
import { AppUpdateService } from '../../shell/updates'
import { useService } from '../../shell/use-view-model'

/** Tells of a new version of the application while it's on its way, and installs it when it's here. */
export const UpdateBanner = observer(() => {
  const { updateReady, updateAvailable, updateProgress, restartAndUpdate } = useService(AppUpdateService)
  if (updateReady)
    return (
      <InlineNotification type="update" position="top" animate onClick={restartAndUpdate}>
        <Row>
          <strong>Update Available</strong>
          <Rest>– App will auto update on next launch</Rest>
          <u>Restart App Now</u>
        </Row>
      </InlineNotification>
    )
  if (!updateAvailable) return null
  return (
    <InlineNotification type="banner" position="top" animate>
      <Row>
        <LoadingSpinner isDecorative size={16} />
        <strong>Downloading Update ({Math.floor(updateProgress?.percent ?? 100)}%)</strong>
        <Rest>– You can proceed to your workout. The download will continue in the background.</Rest>
      </Row>
    </InlineNotification>
  )
})

const Row = kitElement('span')({ display: 'flex', alignItems: 'center', gap: 4, textAlign: 'start' })
const Rest = kitElement('span')(oneLine, { flex: 1 })
