import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { SavedMessage } from '../../feedback/saved-message'
import type { FormModel } from '../../form-model'
import { InlineElementText } from '../../inline-element-text'
import { kitElement } from '../../kit-element'
import { colorPalette } from '../../tokens'
import { ErrorText } from './error-text'

type Errors = Pick<FormModel, 'getErrors'>

export interface ValidatedFieldProps {
  /** Of the form's model. */
  field: string
  viewModel: Errors
  /** Has errors of its own about the field, which come after those of the model. */
  parentViewModel?: Errors
  /** Marks the field as saved, for as long as it's true. */
  saved?: boolean
  /** Of the word, in pixels from the top and from the right. */
  savedPosition?: readonly [top: number, right: number]
  /** The test id of the message. */
  automationId?: string
  children: ReactNode
}

/** A field with the first thing that is wrong with it under it. */
export const ValidatedField = observer(function ValidatedField({
  field,
  viewModel,
  parentViewModel,
  saved = false,
  savedPosition,
  automationId,
  children,
}: ValidatedFieldProps) {
  const [error] = [...viewModel.getErrors(field), ...(parentViewModel?.getErrors(field) ?? [])]
  return (
    <div>
      <Saved isSaved={saved}>
        {children}
        <SavedMessage show={saved} savedPosition={savedPosition} />
      </Saved>
      {error && (
        <ErrorText data-testid={automationId}>
          <InlineElementText id={error[1]} />
        </ErrorText>
      )}
    </div>
  )
})

const Saved = kitElement('div')<{ isSaved: boolean }>({ position: 'relative' }, ({ isSaved }) =>
  isSaved
    ? {
        '&::after': {
          content: '""',
          position: 'absolute',
          inset: 0,
          border: `1px solid ${colorPalette.green}`,
          borderRadius: 2,
          pointerEvents: 'none',
        },
      }
    : {},
)
