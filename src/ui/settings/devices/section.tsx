import type { ReactNode } from 'react'
import { InformationIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { Heading, HorizontalRule } from '../../kit/text'
import { Tooltip, type TooltipProps } from '../../kit/tooltip'

interface DeviceSettingsSectionProps {
  heading: string
  headingId?: string
  testId?: string
  /** Explanation that appears as a tooltip on an icon beside the heading. */
  info?: Pick<TooltipProps, 'ariaLabel' | 'title' | 'text' | 'children' | 'placement'>
  children?: ReactNode
}

/** Section of a device's settings, with a line below it. */
export const DeviceSettingsSection = ({ heading, headingId, testId, info, children }: DeviceSettingsSectionProps) => (
  <>
    <Content>
      <HeadingRow>
        <Heading id={headingId} level={7} tag="h3" data-testid={testId}>
          {heading}
        </Heading>
        {info && <InfoSign placement="bottom-end" {...info} />}
      </HeadingRow>
      {children}
    </Content>
    <HorizontalRule />
  </>
)

/** Icon that explains something in a tooltip, which opens on hover, tap and keyboard focus. */
export const InfoSign = (props: Omit<TooltipProps, 'toggleElement'>) => (
  <Tooltip
    large
    toggleElement={
      <Sign>
        <InformationIcon size={18} color="grey10" />
      </Sign>
    }
    {...props}
  />
)

const Content = kitElement('section')({ display: 'flex', flexDirection: 'column', gap: 8 })

const HeadingRow = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 8 })

/** Adds space around an icon, so that it's easy to hit with wet fingers. */
const Sign = kitElement('span')({ display: 'flex', padding: 5 })
