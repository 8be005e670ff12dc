import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { ErrorText } from '../../kit/fields/form/error-text'
import { kitElement } from '../../kit/kit-element'
import { useOwnClicks } from '../../kit/layers/layer'
import type { PanelContent } from '../../kit/side-panel/navigation-store'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { LoadingSpinner } from '../../kit/spinner'
import { Heading, HorizontalRule, Paragraph } from '../../kit/text'
import { usePageView } from '../../shell/analytics'
import { AppDataBackupState, AppDataBackupStep } from '../../shell/data-backup'
import { ModalService } from '../../shell/service-modal/modal-service'
import { useService } from '../../shell/use-view-model'
import { BackFooter } from '../devices/help/back-footer'
import { Scrolling } from '../devices/help/help-text'
import { messages } from './messages'

/** Explains which data on this computer will be deleted, before the member confirms. Shown in a large side panel. */
export const ClearAppDataPanel = observer(({ back }: { back: PanelContent }) => {
  usePageView('clear_app_data')
  const modals = useService(ModalService)
  const title = translate(messages.clearData)
  return (
    <>
      <SidePanelHeading headline={title} />
      <Scrolling>
        <Heading level={4} tag="h3">
          {title}
        </Heading>
        <Paragraph>{translate(messages.aboutClearing)}</Paragraph>
        <HorizontalRule />
        <Question>
          <Heading level={6} tag="h4">
            {translate(messages.areYouSure)}
          </Heading>
          <Paragraph level="small">{translate(messages.onlyIfInstructed)}</Paragraph>
          <Button
            data-testid="clearAppData"
            onClick={() => modals.openModal({ title, component: ClearAppDataProgress })}
            style={{ minHeight: 44 }}
          >
            {title}
          </Button>
        </Question>
      </Scrolling>
      <BackFooter back={back} />
    </>
  )
})

/** Dialog that deletes the application's data on this computer. It can't be cancelled, and ends with a restart or an error message. */
export const ClearAppDataProgress = observer(() => {
  const modals = useService(ModalService)
  const backup = useService(AppDataBackupState)
  useEffect(() => {
    backup.subscribe()
    return () => backup.unsubscribe()
  }, [backup])
  const isBusy = backup.state !== AppDataBackupStep.None
  const onClickCapture = useOwnClicks(backup.mayLoseChanges)
  return (
    <>
      <Paragraph style={{ marginTop: 16 }}>{translate(messages.beforeClearing)}</Paragraph>
      <Progress role="status">
        {isBusy && (
          <>
            <LoadingSpinner isDecorative size={36} />
            <Paragraph>{progressText(backup)}</Paragraph>
          </>
        )}
      </Progress>
      {backup.failure && <ErrorText style={{ marginTop: 16 }}>{backup.failure}</ErrorText>}
      <Answers onClickCapture={onClickCapture}>
        <Button variant="secondary" data-testid="modalSecondaryButton" disabled={isBusy} onClick={modals.closeModal}>
          {translate(messages.cancel)}
        </Button>
        <Button disabled={isBusy} onClick={() => void backup.createAppDataZip()}>
          {translate(backup.mayLoseChanges ? messages.clearAnyway : messages.clearData)}
        </Button>
      </Answers>
    </>
  )
})

function progressText({ state, uploadProgress, restartSecondsRemaining }: AppDataBackupState): string {
  if (state === AppDataBackupStep.BackingUp) return translate(messages.backingUp)
  if (state === AppDataBackupStep.Uploading) return translate(messages.uploading, { uploadProgress: uploadProgress ?? 100 })
  return translate(messages.restarting, { 0: restartSecondsRemaining })
}

const Question = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  gap: 12,
  paddingBlock: 20,
  textAlign: 'center',
})

const Progress = kitElement('div')({ display: 'grid', justifyItems: 'center', gap: 12, '&:not(:empty)': { marginTop: 24 } })

const Answers = kitElement('div')({ display: 'flex', justifyContent: 'center', gap: 16, marginTop: 24, '& > button': { minHeight: 44 } })
