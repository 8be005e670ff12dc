import type { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { roundTo } from '../../../domain/helpers/numbers'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { SavedConfirmation } from '../../kit/feedback/saved-confirmation'
import { DateDropdown } from '../../kit/fields/form/date-dropdown'
import { ValidatedField } from '../../kit/fields/form/validated-field'
import { kitElement } from '../../kit/kit-element'
import { Paragraph } from '../../kit/text'
import { useService } from '../../shell/use-view-model'
import { FailureNote, StepPage, Text } from '../ai-ftp/frame'
import { AutoSaveField } from './auto-save-field'
import { BiometricsFormViewModel } from './biometrics-form'
import { messages } from './messages'

/** Lets the member correct weight and date of birth, without which no FTP can be detected. */
export const VerifyBiometricsScreen = observer(({ onUpdated }: { onUpdated: () => void }) => {
  const form = useService(BiometricsFormViewModel)
  const [saved] = useState(() => new SavedConfirmation())
  useEffect(() => saved.dispose, [saved])
  const [status, setStatus] = useState<'idle' | 'continuing' | 'failed'>('idle')
  const isShown = useRef(true)
  useEffect(() => {
    isShown.current = true
    return () => void (isShown.current = false)
  }, [])

  const chooseDate = async (date: DateTime | null) => {
    form.updateModel('dob', date)
    saved.set(await form.onBlur())
  }
  const next = async () => {
    setStatus('continuing')
    const isDone = await form.handleContinue()
    // The member may have closed the page while their data was being sent.
    if (!isShown.current) return
    setStatus(isDone ? 'continuing' : 'failed')
    if (isDone) onUpdated()
  }
  const { dob, weight, isMetric, hasErrors } = form
  return (
    <StepPage heading={translate(messages.verifyHeading)}>
      <Paragraph style={{ marginBottom: 16 }}>{translate(messages.verifyText)}</Paragraph>
      <Text level="small">{translate(messages.notShared)}</Text>
      <Fields>
        <ValidatedField field="dob" viewModel={form} saved={saved.shown} savedPosition={[12, 100]}>
          <DateDropdown date={dob} onChange={chooseDate} title={translate(messages.dateOfBirth)} hasError={!!form.getError('dob')} />
        </ValidatedField>
        <AutoSaveField
          id="account-weight"
          label={translate(isMetric ? messages.kilograms : messages.pounds)}
          field={'weight'}
          viewModel={form}
          type={'number'}
          valueType={'number'}
          precision={1}
          min={1}
          max={1000}
          value={weight === 0 ? '' : roundTo(weight, 1)}
        />
        <Button level="large" stretch="fullWidth" isLoading={status === 'continuing'} disabled={hasErrors} onClick={next}>
          {translate(messages.next)}
        </Button>
      </Fields>
      <FailureNote of={{ hasFailed: status === 'failed' }} />
    </StepPage>
  )
})

const Fields = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 16, width: 368, maxWidth: '100%', textAlign: 'start' })
