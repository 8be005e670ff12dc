import { type ReactNode, useEffect, useState } from 'react'
import { ErrorText } from '../../kit/fields/form/error-text'
import { kitElement } from '../../kit/kit-element'
import { ModalTitle } from '../../kit/modal/modal-content'
import { LoadingSpinner } from '../../kit/spinner'

export interface LoadingDialogProps<Data> {
  title: string
  load: () => Promise<Data>
  /** Text that the dialog shows before an error's own message, such as "Error loading analysis:". */
  failure: string
  children: (data: Data) => ReactNode
}

/** A dialog for administrators. Shows the data that `load` gets from the web service, or an error. */
export function LoadingDialog<Data>({ title, load, failure, children }: LoadingDialogProps<Data>) {
  const [answer, setAnswer] = useState<{ data: Data } | { error: string }>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the data is loaded once for each dialog.
  useEffect(() => {
    load().then(
      (data) => setAnswer({ data }),
      (error) => setAnswer({ error: error instanceof Error ? error.message : 'Unknown error occurred' }),
    )
  }, [])
  return (
    <Content>
      <ModalTitle level={6}>{title}</ModalTitle>
      {!answer && <LoadingSpinner />}
      {answer && 'error' in answer && (
        <ErrorText>
          {failure} {answer.error}
        </ErrorText>
      )}
      {answer && 'data' in answer && children(answer.data)}
    </Content>
  )
}

const Content = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  gap: 20,
  boxSizing: 'border-box',
  minWidth: 320,
  maxWidth: '95vw',
  padding: '32px 24px',
})
