import type { CSSObject } from '@emotion/react'
import { observer } from 'mobx-react-lite'
import { DesktopLinkProvider } from '../../api/links'
import { getContainer } from '../../core/services'
import { DayColor } from '../../enums/coaching'
import { translate } from '../../members/locale/catalog'
import { AlertIcon, WarningIcon } from '../kit/icons/icons'
import { kitElement } from '../kit/kit-element'
import { openExternalUrl } from '../kit/links'
import { modalStore } from '../kit/modal/modal-store'
import { Paragraph } from '../kit/text'
import { currentTheme } from '../kit/theme/theme'
import { pickForMode } from '../kit/tokens'
import { Tooltip } from '../kit/tooltip'
import { redDay, yellowDay } from './messages'

const looks = {
  [DayColor.Red]: {
    Sign: AlertIcon,
    title: redDay.title,
    text: redDay.text,
    tone: '229,63,51',
    colors: { light: 'annotationTagLight2', dark: 'annotationTagDark2' },
  },
  [DayColor.Yellow]: {
    Sign: WarningIcon,
    title: yellowDay.title,
    text: yellowDay.text,
    tone: '250,200,0',
    colors: { light: 'annotationTagLight4', dark: 'annotationTagDark4' },
  },
} as const

const lookOf = (color?: DayColor | null) => (color === DayColor.Red || color === DayColor.Yellow ? looks[color] : null)

/** Icon for a day on which the member is tired and should rest (red) or ride easily (yellow), with an explanation. */
export const DayBadge = observer(({ color }: { color?: DayColor | null }) => {
  const { mode } = currentTheme()
  const look = lookOf(color)
  if (!look) return null
  const { Sign, title, text, colors } = look
  const sign = (size: number) => <Sign size={size} color={pickForMode(colors, mode)} />
  return (
    <Tooltip placement="bottom-start" ariaLabel={translate(title)} toggleElement={sign(16)}>
      <Explanation>
        <Heading>
          <Paragraph weight="bold">{translate(title)}</Paragraph>
          <Sign size={16} color={colors.dark} />
        </Heading>
        <Paragraph level="small">{translate(text)}</Paragraph>
      </Explanation>
    </Tooltip>
  )
})

/**
 * Returns the styles that highlight a red or yellow day of the calendar. The border is drawn as a shadow, which takes no room, so that all
 * days line up.
 */
export function dayHighlight(color?: DayColor | null): CSSObject {
  const look = lookOf(color)
  return look ? { borderRadius: 4, background: `rgba(${look.tone},0.1)`, boxShadow: `inset 0 0 0 2px rgba(${look.tone},0.8)` } : {}
}

/** Warns a member who loads a workout on a red day: one on which they should rest. */
export const openRedDayAlert = (loadWorkout: () => void) =>
  modalStore.openModal({
    basicModalProps: {
      preComponent: <WarningIcon size={36} color="red" />,
      title: translate(redDay.title),
      text: translate(redDay.text),
      primaryButton: { content: translate(redDay.gotIt), onClick: modalStore.closeModal },
      secondaryButton: {
        content: translate(redDay.loadAnyway),
        onClick() {
          modalStore.closeModal()
          loadWorkout()
        },
      },
      tertiaryButton: {
        content: translate(redDay.learnMore),
        onClick: () => void openExternalUrl(getContainer().get(DesktopLinkProvider).redDayAlertLearnMore()),
      },
    },
  })

const Explanation = kitElement('div')({ width: 248, maxWidth: '100%' })
const Heading = kitElement('div')({ display: 'flex', alignItems: 'center', justifyContent: 'space-between' })
