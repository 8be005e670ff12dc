import { observer } from 'mobx-react-lite'
import { type ReactNode, type Ref, type SubmitEvent, useEffect, useRef, useState } from 'react'
import { CalendarSchedulingService } from '../../planning/scheduling/calendar-scheduling-service'
import { InlineNotification } from '../kit/feedback/inline-notification'
import { kitElement } from '../kit/kit-element'
import { ScrollBox } from '../kit/scroll-box'
import { NavigationStore, type PanelCapture } from '../kit/side-panel/navigation-store'
import { SidePanelHeading, type SidePanelHeadingProps } from '../kit/side-panel/panel-heading'
import { SidePanelFooter } from '../kit/side-panel/panel-parts'
import { useService } from '../shell/use-view-model'
import type { PlanningForm } from './planning-form'
import { CustomRecurrenceEditor } from './repeat/rule-editor'
import { RecurringEditConfirmation } from './repeat/scope'

interface FormPanelProps extends Pick<SidePanelHeadingProps, 'headline' | 'collapse' | 'backAction'> {
  form: PlanningForm
  /**
   * Called after saving. `panel` is the panel that was open when the member pressed the button, so that one opened since then isn't closed.
   */
  onSaved: (panel: PanelCapture) => void
  /** Buttons below the form. One of them must submit it. */
  buttons: ReactNode
  testId?: string
  children?: ReactNode
}

/**
 * Side panel with a form for a planned activity. For a repeating one, it also asks how many days to change. If saving fails, it stays open
 * and keeps the input.
 */
export const FormPanel = observer(({ form, onSaved, ...frame }: FormPanelProps) => {
  const panels = useService(NavigationStore)
  const { ref, showFault } = useFaultInView()
  const { repetition } = form
  const save = async (by: () => Promise<boolean>) => {
    const panel = panels.captureSidePanel()
    if (await by()) onSaved(panel)
    else showFault(form.saveError)
  }
  const submit = () => {
    if (form.canSave && !repetition.isEditing && !form.isAskingScope) void save(() => form.submit())
  }
  return (
    <>
      <FormFrame ref={ref} onSubmit={submit} form={form} {...frame} />
      {repetition.isEditing && repetition.rule && (
        <CustomRecurrenceEditor recurrence={repetition.rule} onBack={repetition.cancel} onSave={repetition.confirm} />
      )}
      {form.isAskingScope && (
        <RecurringEditConfirmation
          saveDisabled={!form.canSave}
          onBack={() => form.askScope(false)}
          onSave={(scope) => void save(() => form.save(scope))}
        />
      )}
    </>
  )
})

/**
 * React hook for forms: after saving has failed, the returned function scrolls to the first error. If the member has closed the form
 * meanwhile, a banner says that the activity wasn't saved.
 */
export function useFaultInView() {
  const scheduling = useService(CalendarSchedulingService)
  const ref = useRef<HTMLFormElement>(null)
  const [failures, setFailures] = useState(0)
  useEffect(() => {
    if (failures > 0) ref.current?.querySelector('[role="alert"]')?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  }, [failures])
  const showFault = (saveError: string | null) => {
    if (ref.current) setFailures((count) => count + 1)
    else if (saveError) scheduling.displayErrorBanner(saveError)
  }
  return { ref, showFault }
}

interface FormFrameProps extends Omit<FormPanelProps, 'form' | 'onSaved'> {
  form: Pick<PlanningForm, 'errors' | 'saveError'>
  onSubmit: () => void
  ref: Ref<HTMLFormElement>
}

/** Side panel with a form: its heading, fields and buttons. */
export const FormFrame = observer(({ form, onSubmit, buttons, testId, children, ref, ...heading }: FormFrameProps) => {
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    onSubmit()
  }
  return (
    <Form ref={ref} noValidate onSubmit={submit} data-testid={testId}>
      <SidePanelHeading {...heading} />
      {form.saveError && <InlineNotification type="error" size="stretch" text={form.saveError} />}
      <ScrollBox refresh={form.errors}>
        <Fields>{children}</Fields>
      </ScrollBox>
      <SidePanelFooter>{buttons}</SidePanelFooter>
    </Form>
  )
})

const Form = kitElement('form')({ display: 'flex', flexDirection: 'column', flex: 1, minHeight: 0 })

const Fields = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 16, padding: '24px 20px' })
