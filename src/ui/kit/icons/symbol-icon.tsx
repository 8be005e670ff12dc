import type { ReactNode } from 'react'
import { Icon, type IconProps } from './icon'

/**
 * An icon from the text of a Material symbol, which is drawn on another grid and with room around it.
 * `zoom` fills ours: small icons need every pixel. What lies `behind` shows through the symbol's holes, unless the icon is as light.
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
