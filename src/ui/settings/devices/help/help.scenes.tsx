import type { ComponentType } from 'react'
import { DesktopLinkProvider } from '../../../../api/links'
import { deviceDetails } from '../../../../db/seed/devices'
import { SensorType } from '../../../../enums/devices'
import { helpTexts } from '../test-catalogue'
import { powerMeter, standIn, WithDevices } from '../test-devices'
import { DeviceBestPracticesPanel } from './best-practices'
import { DeviceCategoryPage, DeviceHelpCategoriesPage, DeviceHelpPage } from './pages'

const links = standIn(DesktopLinkProvider, { requestUrl: () => 'https://support.glimmerfenn.example/help/request' })

const opened =
  <Props extends object>(Page: ComponentType<Props>, props: Props) =>
  () => <WithDevices services={[...helpTexts, links]} open={(panel) => void panel.openSidePanel(Page, props, { size: 'large' })} />

/**
 * `as const` keeps the size as the literal type 'large' instead of widening it to string.
 */
const back = { component: DeviceHelpCategoriesPage, config: { size: 'large' } } as const

export const Categories = opened(DeviceHelpCategoriesPage, {})

export const Trainers = opened(DeviceCategoryPage, { sensorType: SensorType.Trainer, back })

/**
 * Picks the third seeded row by position, so reordering the seed changes which device is shown.
 */
export const Pairing = opened(DeviceHelpPage, { deviceDetail: deviceDetails[2], back })

export const WithoutText = opened(DeviceHelpPage, { back })

/**
 * The power meter is created once, when the module loads, and reused whenever the scene renders.
 */
export const BestPractices = opened(DeviceBestPracticesPanel, { device: powerMeter(), back })

export const German = Trainers
