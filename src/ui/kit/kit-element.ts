import isElementProperty from '@emotion/is-prop-valid'
import type { Theme } from '@emotion/react'
import styled, { type CreateStyledComponent } from '@emotion/styled'
import { type ComponentPropsWithRef, createElement, type ElementType, type FC } from 'react'

type KitElementProps<Tag extends ElementType> = ComponentPropsWithRef<Tag> & {
  /** Another HTML element or component to render in place of the default one. */
  tag?: ElementType
  theme?: Theme
}

/**
 * Creates a styled component: `const Box = kitElement('div')<{ isChecked: boolean }>(({ isChecked, theme }) => ({ … }))`. HTML elements get
 * only props that are valid HTML attributes; components get all of them. `ownProps` names props that only the styles use. It's needed for
 * those that are named like an attribute, such as `color` or `size`.
 */
export function kitElement<Tag extends ElementType>(defaultTag: Tag, ...ownProps: string[]): CreateStyledComponent<KitElementProps<Tag>> {
  const element = ({ tag = defaultTag, ...props }: { tag?: ElementType }) =>
    createElement(tag, typeof tag === 'string' ? elementProperties(props) : props)
  return styled(element as FC<KitElementProps<Tag>>, { shouldForwardProp: (name) => !ownProps.includes(name) })
}

/** Keeps only those props that are valid attributes of HTML or SVG elements. */
export const elementProperties = <Props extends object>(props: Props) =>
  Object.fromEntries(Object.entries(props).filter(([name]) => isElementProperty(name))) as Partial<Props>
