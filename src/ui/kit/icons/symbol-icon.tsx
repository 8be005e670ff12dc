import type { ReactNode } from 'react'
import { Icon, type IconProps } from './icon'

/**
 * Creates an icon from the SVG text of a Material symbol. `zoom` enlarges the symbol, as its margin would waste the few pixels of a small
 * icon. `behind` is drawn behind the symbol and shows through its holes, unless the icon is nearly white itself.
 */
/* @__NO_SIDE_EFFECTS__ */
export function symbolIcon(svg: string, zoom = 1, behind?: ReactNode) {
  const outline = / d="(.*?)"/.exec(svg)?.[1]
  return (props: IconProps) => (
    <Icon {...props}>
      {(color) => (
        <>
          {color !== 'grey15' && color !== 'white' && behind}
          <path d={outline} transform={`translate(24 24) scale(${zoom / 20}) translate(-480 480)`} />
        </>
      )}
    </Icon>
  )
}
