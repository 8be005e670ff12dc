import styled from '@emotion/styled'
import { observer } from 'mobx-react-lite'
import { use } from 'react'
import { DesktopLinkProvider } from '../../../../api/links'
import { one } from '../../../../core/services'
import type { DeviceDetailRow } from '../../../../db/tables/devices'
import { DeviceDetailService } from '../../../../domain/devices/details'
import { SensorType } from '../../../../enums/devices'
import { translate } from '../../../../members/locale/catalog'
import { Button } from '../../../kit/buttons'
import { TextInput } from '../../../kit/fields/text-input'
import { ChevronRightIcon } from '../../../kit/icons/icons'
import { InlineElementText } from '../../../kit/inline-element-text'
import { kitElement } from '../../../kit/kit-element'
import { ExternalLink } from '../../../kit/links'
import type { PanelConfig, PanelContent } from '../../../kit/side-panel/navigation-store'
import { SidePanelHeading } from '../../../kit/side-panel/panel-heading'
import { useSidePanelService } from '../../../kit/side-panel/side-panel-context'
import { Heading, HorizontalRule, Label, Paragraph } from '../../../kit/text'
import { ScreenServicesContext } from '../../../kit/window-frame/screen-services'
import { useService, useViewModel, withScopedContainer } from '../../../shell/use-view-model'
import { BackFooter } from './back-footer'
import { DeviceCategoryViewModel, deviceHelpCategories } from './category'
import { DeviceHelpText, Scrolling } from './help-text'
import { messages } from './messages'

const large: PanelConfig = { size: 'large' }

// Help pages in the side panel: the member chooses a type of device, then a device, and reads its help. `back` is the previous page.

/** First help page for members whose device isn't found. It lists the types of devices. */
export const DeviceHelpCategoriesPage = observer(({ back }: { back?: PanelContent }) => {
  const here = { component: DeviceHelpCategoriesPage, props: { back }, config: large }
  return (
    <>
      <SidePanelHeading headline={translate(messages.connectivityHelp)} />
      <Scrolling>
        <Paragraph weight="semibold">{translate(messages.selectDeviceType)}</Paragraph>
        <Links>
          {deviceHelpCategories.map(({ sensorType, name, displayName }) => (
            <PageLink
              key={name}
              text={translate(displayName)}
              testId={`deviceHelp${name.replace(/\s/g, '')}`}
              page={{ component: DeviceCategoryPage, props: { sensorType, back: here } }}
            />
          ))}
        </Links>
      </Scrolling>
      {back && <BackFooter back={back} />}
    </>
  )
})

const categoryModel = one(DeviceCategoryViewModel, [DeviceDetailService])

interface DeviceCategoryPageProps {
  sensorType: SensorType
  back: PanelContent
}

/** Help page that lists the devices of one type, with a search field. */
export const DeviceCategoryPage = withScopedContainer(
  observer(({ sensorType, back }: DeviceCategoryPageProps) => {
    const { trackClick } = use(ScreenServicesContext)
    const { openSidePanel } = useSidePanelService()
    const [model, isLoading] = useViewModel(categoryModel, sensorType)
    if (isLoading) return null
    const { deviceCategory, deviceDetails, parentDevice, searchText } = model
    // "Wattloom" is no device, but the feature that calculates power from speed. It has a single help text, which opens without a list.
    if (sensorType === SensorType.Wattloom) return <DeviceHelpPage deviceDetail={deviceDetails[0]} back={back} />
    const here = { component: DeviceCategoryPage, props: { sensorType, back }, config: large }
    const kind = translate(deviceCategory.displayName)
    const openGeneralHelp = () => {
      trackClick('general_pairing_help')
      void openSidePanel(DeviceHelpPage, { deviceDetail: parentDevice, back: here }, large)
    }
    return (
      <>
        <SidePanelHeading headline={kind} />
        <Scrolling>
          <TextInput
            id="device-search"
            label={translate(messages.search)}
            placeholder={translate(messages.typeSearchHere)}
            icon="search"
            value={searchText}
            onChange={({ target }) => model.setSearchText(target.value)}
          />
          <Label data-testid="deviceHelpFilterText">{translate(messages.listedByName)}</Label>
          <HorizontalRule />
          <Links>
            {deviceDetails.map((deviceDetail) => (
              <PageLink
                key={deviceDetail.id}
                text={deviceDetail.name ?? ''}
                testId="deviceHelpDeviceLink"
                page={{ component: DeviceHelpPage, props: { deviceDetail, back: here } }}
              />
            ))}
          </Links>
          {parentDevice && (
            <Centred>
              <Heading level={6} tag="h3">
                {translate(messages.notListed)}
              </Heading>
              <Paragraph level="small">
                <InlineElementText id={messages.tryGeneralHelp} values={{ 0: kind }} components={[<br key="break" />]} />
              </Paragraph>
              <Button variant="secondary" data-testid="deviceHelpGeneralButton" onClick={openGeneralHelp} style={{ minHeight: 44 }}>
                {translate(messages.generalPairingHelp)}
              </Button>
            </Centred>
          )}
        </Scrolling>
        <BackFooter back={back} />
      </>
    )
  }),
)

interface DeviceHelpPageProps {
  /** The device that the help page is about. Without it the page is empty. */
  deviceDetail?: DeviceDetailRow
  back: PanelContent
}

/** Shows how to pair a device. */
export const DeviceHelpPage = observer(({ deviceDetail, back }: DeviceHelpPageProps) => (
  <DeviceHelpText
    sensorType={deviceDetail?.sensorType ?? SensorType.None}
    name={deviceDetail?.name ?? ''}
    subject={translate(messages.pairingHelp)}
    textId={deviceDetail?.pairingHelpId ?? null}
    back={back}
  >
    <Centred>
      <Paragraph level="small">
        <InlineElementText
          id={messages.contactSupport}
          components={[<ExternalLink key="support" level="small" underline href={useService(DesktopLinkProvider).requestUrl()} />]}
        />
      </Paragraph>
    </Centred>
  </DeviceHelpText>
))

interface PageLinkProps {
  text: string
  testId: string
  page: PanelContent
}

/** Link to another help page, as wide as the side panel. */
const PageLink = ({ text, testId, page: { component, props } }: PageLinkProps) => {
  const { openSidePanel } = useSidePanelService()
  return (
    <WideButton variant="secondary" stretch="fullWidth" data-testid={testId} onClick={() => void openSidePanel(component, props, large)}>
      {text}
      <ChevronRightIcon />
    </WideButton>
  )
}

const Links = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 8 })

const WideButton = styled(Button)({ justifyContent: 'space-between', minHeight: 44 })

const Centred = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  gap: 12,
  paddingBlock: 20,
  textAlign: 'center',
})
