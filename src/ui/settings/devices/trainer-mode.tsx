import styled from '@emotion/styled'
import { observer } from 'mobx-react-lite'
import { type ComponentProps, type CSSProperties, useId } from 'react'
import { config } from '../../../core/config'
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import type { DeviceTrainerModeConfiguration } from '../../../devices/model/trainer-modes/device-trainer-mode-configuration'
import { TrainerMode } from '../../../enums/devices'
import { translate } from '../../../members/locale/catalog'
import { Radio, RadioGroup } from '../../kit/fields/radio'
import { RangeSlider } from '../../kit/fields/range-slider'
import { InlineElementText } from '../../kit/inline-element-text'
import { kitElement } from '../../kit/kit-element'
import { ExternalLink } from '../../kit/links'
import { Paragraph } from '../../kit/text'
import { messages, trainerModeNames } from './messages'
import { DeviceSettingsSection } from './section'

interface TrainerModeSectionProps {
  device: DeviceViewModel
  configuration: DeviceTrainerModeConfiguration
}

/** Settings for how the trainer brakes, such as a fixed resistance. Changes apply at once. */
export const TrainerModeSection = observer(({ device, configuration }: TrainerModeSectionProps) => {
  const headingId = useId()
  const { allowedTrainerModes, trainerMode } = configuration
  return (
    <DeviceSettingsSection
      heading={translate(messages.trainerMode)}
      headingId={headingId}
      testId="trainerMode"
      info={{ ariaLabel: translate(messages.trainerMode), placement: 'left', children: <AboutTrainerModes /> }}
    >
      <RadioGroup aria-labelledby={headingId}>
        {allowedTrainerModes.map((mode) => {
          const name = TrainerMode[mode]
          return (
            <TallRadio
              key={mode}
              id={name}
              name={`trainerMode-${device.id}`}
              label={translate(trainerModeNames[mode] ?? name)}
              isChecked={mode === trainerMode}
              onChange={() => configuration.useMode(mode)}
              data-testid={`${name.toLowerCase()}ModeButton`}
            />
          )
        })}
      </RadioGroup>
      <StrengthSlider configuration={configuration} />
    </DeviceSettingsSection>
  )
})

const StrengthSlider = observer(({ configuration }: { configuration: DeviceTrainerModeConfiguration }) => {
  const { trainerMode, throttledResistanceScale: scale, throttledStandardLevel: level } = configuration
  if (trainerMode === TrainerMode.Resistance) {
    const text = `${Math.round(100 * scale)}%`
    return (
      <SliderRow>
        <WideSlider
          aria-label={translate(messages.resistanceLevel)}
          data-testid="resistanceModeSlider"
          min={0}
          max={1}
          step={0.01}
          value={scale}
          valueText={text}
          onChange={({ target }) => configuration.useResistanceThrottled(Number(target.value))}
        />
        <SliderValue>{text}</SliderValue>
      </SliderRow>
    )
  }
  if (trainerMode !== TrainerMode.Standard) return <SliderRow />
  return (
    <SliderRow>
      <WideSlider
        aria-label={translate(messages.standardLevel)}
        data-testid="standardModeSlider"
        min={0}
        max={9}
        value={level}
        valueText={`${level}`}
        valueTextDetail="/ 9"
        onChange={({ target }) => configuration.useStandardThrottled(Number(target.value))}
      />
      <SliderValue>
        {level}
        <Paragraph tag="span" color="grey10">
          {' / 9'}
        </Paragraph>
      </SliderValue>
    </SliderRow>
  )
})

const AboutTrainerModes = observer(() => (
  <>
    <Paragraph level="small" weight="semibold">
      {translate(messages.trainerMode)}
    </Paragraph>
    {[messages.trainerModes, messages.aboutErg, messages.aboutResistance, messages.aboutStandard].map((text) => (
      <Paragraph key={text} level="small" style={{ marginTop: 8 }}>
        <InlineElementText id={text} components={[<strong key="mode" />]} />
      </Paragraph>
    ))}
    <ExternalLink href={`${config.helpDeskAddress}/help/articles/smart-trainer-modes`} level="small" underline>
      {translate(messages.learnAboutTrainerModes)}
    </ExternalLink>
  </>
))

/** Radio button that is high enough for wet fingers. */
export const TallRadio = styled(Radio)({ minHeight: 36 })

/** Slider whose handle is large enough for wet fingers. */
export const WideSlider = ({ style, ...props }: ComponentProps<typeof RangeSlider>) => (
  <RangeSlider level="default" style={{ '--range-thumb': '28px', ...style } as CSSProperties} {...props} />
)

/** Row with the slider for the resistance. It keeps its height in modes without a slider, so that nothing below moves. */
const SliderRow = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 16, height: 44 })

export const SliderValue = styled(Paragraph)({ flexShrink: 0, minWidth: 48, fontVariantNumeric: 'tabular-nums', textAlign: 'end' })
