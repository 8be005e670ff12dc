import isElementProperty from '@emotion/is-prop-valid'
import type { Theme } from '@emotion/react'
import styled, { type CreateStyledComponent } from '@emotion/styled'
import { type ComponentPropsWithRef, createElement, type ElementType, type FC } from 'react'

type KitElementProps<Tag extends ElementType> = ComponentPropsWithRef<Tag> & {
  /** Another kind of element, or a component that draws one. */
  tag?: ElementType
  theme?: Theme
}

/**
 * A styled element: `const Box = kitElement('div')<{ isChecked: boolean }>(({ isChecked, theme }) => ({ … }))`.
 * An HTML element gets only the attributes that HTML knows, and another component every property.
 * `ownProps` reach neither: they serve the styles, but HTML or SVG has an attribute of that name, such as `color` or `size`.
 */
export function kitElement<Tag extends ElementType>(defaultTag: Tag, ...ownProps: string[]): CreateStyledComponent<KitElementProps<Tag>> {
  const element = ({ tag = defaultTag, ...props }: { tag?: ElementType }) =>
    createElement(tag, typeof tag === 'string' ? elementProperties(props) : props)
  return styled(element as FC<KitElementProps<Tag>>, { shouldForwardProp: (name) => !ownProps.includes(name) })
}

/** What an HTML or SVG element knows of these. The rest was meant for a component. */
export const elementProperties = <Props extends object>(props: Props) =>
  Object.fromEntries(Object.entries(props).filter(([name]) => isElementProperty(name))) as Partial<Props>
