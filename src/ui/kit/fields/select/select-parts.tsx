import styled from '@emotion/styled'
import { useLayoutEffect, useState } from 'react'
import {
  type ClearIndicatorProps,
  components,
  type DropdownIndicatorProps,
  type GroupBase,
  type GroupHeadingProps,
  type GroupProps,
  type MenuListProps,
} from 'react-select'
import { isNonEmptyText } from '../../focus'
import { ChevronDownIcon, CloseIcon } from '../../icons/icons'
import { Label } from '../../text'

// Components that replace those of the library react-select in lists with a search field.

export const SelectDropdownIndicator = <Option,>(props: DropdownIndicatorProps<Option, false>) => (
  <components.DropdownIndicator {...props}>
    <ChevronDownIcon size={12} />
  </components.DropdownIndicator>
)

export const SelectClearIndicator = <Option,>(props: ClearIndicatorProps<Option, false>) => (
  <components.ClearIndicator {...props}>
    <CloseIcon size={13} />
  </components.ClearIndicator>
)

export const SelectGroupHeading = <Option,>({ children, ...props }: GroupHeadingProps<Option, false>) => (
  <components.GroupHeading {...props}>
    <GroupHeadingLabel>{children}</GroupHeadingLabel>
  </components.GroupHeading>
)

const GroupHeadingLabel = styled(Label)({ padding: '4px 16px 8px' })

/**
 * The open list with its entries. Screen readers call it by the field's name. The Tab key skips it, though browsers make scrollable
 * elements focusable.
 */
export const SelectMenuList = <Option,>(props: MenuListProps<Option, false>) => (
  <components.MenuList {...props} innerProps={{ ...props.innerProps, 'aria-label': props.selectProps['aria-label'], tabIndex: -1 }} />
)

/** A group of options in a list, named by its heading. If the heading has no text, screen readers don't announce a group. */
export function OptionGroup<Option>({ innerProps, ...props }: GroupProps<Option, false, GroupBase<Option>>) {
  const headingId = props.headingProps.id as string
  const [isHeaded, setHeaded] = useState(isNonEmptyText(String(props.label ?? '')))
  useLayoutEffect(() => setHeaded(isNonEmptyText(document.getElementById(headingId)?.textContent)))
  return <components.Group {...props} innerProps={{ ...(isHeaded && { role: 'group', 'aria-labelledby': headingId }), ...innerProps }} />
}
