import { observer } from 'mobx-react-lite'
import { InlineNotification } from '../../kit/feedback/inline-notification'
import { kitElement } from '../../kit/kit-element'
import { LoadingSpinner } from '../../kit/spinner'
import { oneLine } from '../../kit/text'
import { AppUpdateService } from '../../shell/updates'
import { useService } from '../../shell/use-view-model'

/** Says that a new version of the application is being downloaded, and offers to install it when it's ready. */
export const UpdateBanner = observer(() => {
  const { updateReady, updateAvailable, updateProgress, restartAndUpdate } = useService(AppUpdateService)
  if (updateReady)
    return (
      <Bar type="update" position="top" animate onClick={restartAndUpdate}>
        <Row>
          <strong>Update Available</strong>
          <Rest>– App will auto update on next launch</Rest>
          <u>Restart App Now</u>
        </Row>
      </Bar>
    )
  if (!updateAvailable) return null
  return (
    <Bar type="banner" position="top" animate>
      <Row>
        <LoadingSpinner isDecorative size={16} />
        <strong>Downloading Update ({Math.floor(updateProgress?.percent ?? 100)}%)</strong>
        <Rest>– You can proceed to your workout. The download will continue in the background.</Rest>
      </Row>
    </Bar>
  )
})

/** Notice as wide as the window, with a button at its end. */
const Bar = kitElement(InlineNotification)({ '& > * > div': { flex: 1, minWidth: 0 } })
const Row = kitElement('span')({
  display: 'flex',
  alignItems: 'center',
  gap: 4,
  paddingInline: 8,
  textAlign: 'start',
  whiteSpace: 'nowrap',
})
const Rest = kitElement('span')(oneLine, { flex: 1 })
