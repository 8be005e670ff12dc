import styled from '@emotion/styled'
import { observer } from 'mobx-react-lite'
import { type ReactNode, use, useEffect, useState } from 'react'
import type { DeviceDetailRow } from '../../../db/tables/devices'
import { DeviceDiscoveryModel } from '../../../devices/model/device-discovery-model'
import { VirtualPowerDevice } from '../../../devices/model/virtual-power-device'
import { type TrainerOption, VirtualPowerOptionsForm } from '../../../devices/model/virtual-power-options-form'
import { DeviceDetailService } from '../../../domain/devices/details'
import { SensorType } from '../../../enums/devices'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { InlineNotification } from '../../kit/feedback/inline-notification'
import { SavedMessage } from '../../kit/feedback/saved-message'
import { Select } from '../../kit/fields/select/select'
import { Toggle } from '../../kit/fields/toggle'
import { HelpIcon, SettingsIcon, WattloomIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { SidePanelFooter } from '../../kit/side-panel/panel-parts'
import { useSidePanelService } from '../../kit/side-panel/side-panel-context'
import { HorizontalRule, oneLine, Paragraph } from '../../kit/text'
import { SurfaceTheme } from '../../kit/theme/theme-provider'
import { colorPalette, ThemeMode } from '../../kit/tokens'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { useService } from '../../shell/use-view-model'
import { Scrolling } from './help/help-text'
import { DeviceHelpPage } from './help/pages'
import { messages } from './messages'

const productName = 'Wattloom™'

/**
 * For riders without a power meter: calculates the power from the speed and the power curve of their trainer. Shown in a medium side panel.
 */
export const WattloomScreen = observer(() => {
  const { openSidePanel } = useSidePanelService()
  const help = useHelp()
  const back = { component: WattloomScreen, config: { size: 'medium' } } as const
  return (
    <>
      <SidePanelHeading headline="Wattloom" icon={WattloomIcon}>
        {help && (
          <HelpButton
            variant="secondary"
            level="large"
            isSquare
            aria-label={translate(messages.deviceHelp)}
            onClick={() => void openSidePanel(DeviceHelpPage, { deviceDetail: help, back }, { size: 'large' })}
          >
            <HelpIcon size={14} />
          </HelpButton>
        )}
      </SidePanelHeading>
      <WattloomOptions />
    </>
  )
})

function useHelp(): DeviceDetailRow | undefined {
  const { logger } = use(ScreenServicesContext)
  const details = useService(DeviceDetailService)
  const [help, setHelp] = useState<DeviceDetailRow>()
  useEffect(() => {
    details.devicesBySensor(SensorType.Wattloom).then(
      ([first]) => setHelp(first),
      (error) => logger('DeviceHelp').logWithIndexing("The help on Wattloom can't be read:", error),
    )
  }, [details, logger])
  return help
}

const WattloomOptions = observer(() => {
  const { trackClick } = use(ScreenServicesContext)
  const { hasSpeedDeviceConnected: hasSpeed } = useService(DeviceDiscoveryModel)
  const form = useService(VirtualPowerOptionsForm)
  useEffect(() => {
    void form.onWattloomOptionsMount()
    return () => form.onUnmountWattloomOptions()
  }, [form])
  const { isWattloomEnabled: isOn, manufacturer, model, resistances } = form
  const save = () => {
    trackClick('save')
    void form.save()
  }
  return (
    <>
      {!hasSpeed && <InlineNotification type="error" position="top" text={translate(messages.speedSensorRequired)} />}
      <Scrolling>
        <Paragraph>{translate(messages.wattloomText)}</Paragraph>
        <SwitchRow htmlFor="enable-wattloom" isDisabled={!hasSpeed}>
          <Paragraph tag="span">{translate(messages.enableWattloom)}™</Paragraph>
          <Toggle
            id="enable-wattloom"
            data-testid={`wattloomToggle${isOn ? 'Checked' : 'UnChecked'}`}
            isChecked={isOn}
            isDisabled={!hasSpeed}
            onChange={() => form.setIsWattloomEnabled(!isOn)}
          />
        </SwitchRow>
        {isOn && hasSpeed && (
          <>
            <TrainerSelect
              id="wattloomManufacturerSelect"
              label={messages.trainerManufacturer}
              nothing={messages.selectManufacturer}
              options={form.manufacturers}
              value={manufacturer}
              onChange={(id) => form.setManufacturer(id)}
            />
            <TrainerSelect
              id="wattloomModelSelect"
              label={messages.trainerModel}
              nothing={messages.selectModel}
              options={form.models}
              value={model}
              isDisabled={!manufacturer}
              onChange={(id) => form.setModel(id)}
            />
            {resistances.length > 0 && (
              <TrainerSelect
                id="wattloomResistanceSelect"
                label={messages.resistance}
                nothing={messages.selectResistance}
                options={resistances}
                value={form.resistance}
                onChange={(id) => form.setResistance(id)}
              />
            )}
          </>
        )}
      </Scrolling>
      <SidePanelFooter>
        <SavedMessage static show={form.formWasRecentlySaved} />
        <Button data-testid="saveButton" disabled={!form.isValid || !form.isDirty} onClick={save} style={{ minHeight: 44 }}>
          {translate(messages.save)}
        </Button>
      </SidePanelFooter>
    </>
  )
})

interface TrainerSelectProps {
  id: string
  label: string
  /** First option of the drop-down list, with which the member chooses nothing. */
  nothing: string
  options: readonly TrainerOption[]
  /** Id of the option that the member has chosen; 0 means none. */
  value: number
  isDisabled?: boolean
  onChange: (id: number) => void
}

const TrainerSelect = observer(({ label, nothing, options, value, onChange, ...props }: TrainerSelectProps) => (
  <Select
    {...props}
    label={translate(label)}
    value={`${value}`}
    options={[
      { value: '0', label: translate(nothing) },
      { value: '', label: '-----------', isDisabled: true },
      ...options.map((option) => ({ value: option.value, label: option.text })),
    ]}
    onChange={(id) => onChange(Number(id))}
  />
))

/**
 * Bar at the lower edge of the devices page. While no device measures power, it shows the power calculated from the speed, or offers to
 * calculate it.
 */
export const WattloomStatusBar = observer(() => {
  const { openSidePanel } = useSidePanelService()
  const { hasPowerDeviceConnected: hasPowerDevice } = useService(DeviceDiscoveryModel)
  const wattloom = useService(VirtualPowerDevice)
  const { isConnected, trainerManufacturer, trainerModel, trainerResistance, power } = wattloom
  const open = () => void openSidePanel(WattloomScreen, undefined, { size: 'medium' })
  const values = [
    [messages.make, trainerManufacturer?.name],
    [messages.model, trainerModel?.name],
    [messages.resistance, trainerResistance?.name],
    [messages.watts, power],
  ] as const
  return (
    <SurfaceTheme mode={ThemeMode.Dark}>
      <Bar data-testid="wattloomFooter">
        <WattloomIcon size={20} color={isConnected ? 'green4' : 'grey9'} />
        <Paragraph tag="span" weight="semibold">
          {productName}
        </Paragraph>
        {isConnected ? (
          <>
            <HorizontalRule isVertical size={32} color="grey5" />
            {values.map(([caption, value]) => (
              <Value key={caption} caption={translate(caption)}>
                {value ?? '---'}
              </Value>
            ))}
            <EndButton variant="secondary" level="large" isSquare title={translate(messages.wattloomSettings)} onClick={open}>
              <SettingsIcon />
            </EndButton>
          </>
        ) : (
          <>
            {hasPowerDevice && (
              <Paragraph tag="span" level="small" color="grey10">
                {translate(messages.wattloomUnavailable)}
              </Paragraph>
            )}
            <EndButton variant="secondary" disabled={hasPowerDevice} onClick={open}>
              {translate(messages.turnOn)}
            </EndButton>
          </>
        )}
      </Bar>
    </SurfaceTheme>
  )
})

const Value = ({ caption, children }: { caption: string; children: ReactNode }) => (
  <Cell>
    <Figure tag="div" level="small" weight="semibold">
      {children}
    </Figure>
    <Paragraph tag="div" level="micro">
      {caption}
    </Paragraph>
  </Cell>
)

const HelpButton = styled(Button)({ marginInlineStart: 'auto', border: 'none' })

const SwitchRow = kitElement('label')<{ isDisabled: boolean }>(({ isDisabled }) => ({
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'space-between',
  minHeight: 44,
  cursor: isDisabled ? 'default' : 'pointer',
  '& > span': { opacity: isDisabled ? 0.4 : 1 },
}))

const Bar = kitElement('footer')({
  display: 'flex',
  flexShrink: 0,
  alignItems: 'center',
  gap: 16,
  boxSizing: 'border-box',
  height: 68,
  paddingInline: 24,
  background: colorPalette.black,
})

const Cell = kitElement('div')({ minWidth: 40 })

const Figure = styled(Paragraph)(oneLine, { fontVariantNumeric: 'tabular-nums' })

const EndButton = styled(Button)({ flexShrink: 0, minHeight: 44, marginInlineStart: 'auto' })
