import type { MouseEvent } from 'react'
import { Button, type ButtonProps } from '../../kit/buttons'
import { runIfOnline } from './when-online'

/** Button for actions that need a connection. When offline, a click only explains that. */
export const OnlineOnlyButton = ({ onClick, ...props }: ButtonProps) => {
  const click = (event: MouseEvent<HTMLButtonElement>) => {
    if (onClick) runIfOnline(onClick, event)
    else console.warn('no click handler set up for button.')
  }
  return <Button {...props} onClick={click} />
}
