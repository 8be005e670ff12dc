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
  /** Name of the field in `viewModel`. */
  field: string
  viewModel: Errors
  /** A second form model that may have errors about this field. They are shown after those of `viewModel`. */
  parentViewModel?: Errors
  /** Shows the word "Saved" at the field while this is true. */
  saved?: boolean
  /** Distance of the word "Saved" from the top and right edge of the field, in pixels. */
  savedPosition?: readonly [top: number, right: number]
  /** Test id of the error message. */
  automationId?: string
  children: ReactNode
}

/** Shows a form field with the first of its errors below it. */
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
