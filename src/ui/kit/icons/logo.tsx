import { Icon, type IconProps } from './icon'

export interface LogoProps extends Omit<IconProps, 'viewBox'> {
  variant: 'badge' | 'wordmark'
  /** Width of the logo in pixels. Defaults to the width of the drawing. The height is that of the container. */
  size?: number
}

/** The product's logo: the sun over the fen, or the product's name. */
export function Logo({ variant, size, ...props }: LogoProps) {
  const drawing = drawings[variant]
  return (
    drawing && (
      <Icon viewBox={`0 0 ${drawing.width} ${drawing.height}`} size={size ?? drawing.width} height="100%" {...props}>
        <path d={drawing.outline} />
      </Icon>
    )
  )
}

const drawings = {
  badge: {
    width: 76,
    height: 43,
    outline:
      'M14 27a24 24 0 0 1 48 0zM4 30.5h68a2.25 2.25 0 0 1 0 4.5H4a2.25 2.25 0 0 1 0-4.5zM20 38.5h36a2.25 2.25 0 0 1 0 4.5H20a2.25 2.25 0 0 1 0-4.5z',
  },
  wordmark: {
    width: 448,
    height: 48,
    outline:
      'M21.9 45.1Q14.9 45.1 10 42.5Q5.1 39.8 2.6 35.1Q0 30.4 0 24.2Q0 17.7 2.7 12.9Q5.4 8.2 10.5 5.5Q15.5 2.9 22.6 2.9Q25.5 2.9 28.2 3.4Q30.9 3.9 33.2 4.9Q35.5 5.8 37.1 7.1L33.9 15.3Q31.2 13.6 28.5 12.8Q25.8 12 22.7 12Q16.8 12 13.9 15.1Q11.1 18.2 11.1 24.2Q11.1 30.1 14 33.1Q16.9 36.2 22.5 36.2Q24.3 36.2 26.4 35.8Q28.4 35.4 30.5 34.8L28.5 38.8V28.9H20.3V21.4H37.2V41.9Q35.1 42.9 32.6 43.6Q30 44.3 27.3 44.7Q24.6 45.1 21.9 45.1ZM46.7 44.4V3.6H57.3V35.6H75.5V44.4ZM82.9 44.4V3.6H93.5V44.4ZM103.4 44.4V3.6H112.3L126.3 28.8H124.3L138.3 3.6H147V44.4H137.4V20.1H138.6L128 38.4H122.3L111.7 20.1H113V44.4ZM157 44.4V3.6H165.8L179.9 28.8H177.9L191.9 3.6H200.5V44.4H190.9V20.1H192.1L181.6 38.4H175.8L165.2 20.1H166.6V44.4ZM210.4 44.4V3.6H239.2V11.8H220.6V19.6H237.9V27.8H220.6V36.2H239.2V44.4ZM248.3 44.4V3.6H268Q274.9 3.6 278.7 7Q282.5 10.4 282.5 16.4Q282.5 20.3 280.7 23.1Q279 26 275.8 27.5Q272.6 29.1 268 29.1L268.4 28H271.2Q273.7 28 275.6 29.2Q277.5 30.4 278.8 32.8L285.1 44.4H273.4L266.3 31.4Q265.9 30.6 265.3 30.1Q264.6 29.6 263.8 29.4Q263.1 29.2 262.1 29.2H258.9V44.4ZM258.9 21.7H266Q269.1 21.7 270.7 20.4Q272.3 19.2 272.3 16.7Q272.3 14.2 270.7 13Q269.1 11.8 266 11.8H258.9ZM291.5 44.4V3.6H320V11.8H302.2V20H318.7V28.2H302.2V44.4ZM327.4 44.4V3.6H356.2V11.8H337.6V19.6H354.9V27.8H337.6V36.2H356.2V44.4ZM365.3 44.4V3.6H373.1L393.5 29H391.9V3.6H401.8V44.4H394L373.6 19H375.2V44.4ZM411.5 44.4V3.6H419.4L439.8 29H438.1V3.6H448V44.4H440.2L419.8 19H421.4V44.4Z',
  },
}
