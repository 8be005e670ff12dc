import { observer } from 'mobx-react-lite'
import { use } from 'react'
import { DesktopLinkProvider } from '../../../api/links'
import { ExternalService, externalServiceDisplayName, RequestStatus } from '../../../enums/services'
import { displayLanguage, translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { CheckmarkIcon, PushIcon } from '../../kit/icons/icons'
import { InlineElementText } from '../../kit/inline-element-text'
import { openExternalUrl } from '../../kit/links'
import { MenuButton, MenuItem } from '../../kit/menu'
import { modalStore } from '../../kit/modal/modal-store'
import { LoadingSpinner } from '../../kit/spinner'
import { Paragraph } from '../../kit/text'
import { colorPalette } from '../../kit/tokens'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { runIfOnline } from '../../shell/online/when-online'
import { useService } from '../../shell/use-view-model'
import { footer, messages, push as texts } from './messages'
import type { WorkoutDetailsViewModel } from './versions'

/** Buttons that send an outside workout to the member's bike computer, or that explain how to connect one. */
export const ProviderPushButtons = observer(({ versions }: { versions: WorkoutDetailsViewModel }) => {
  const { trackClick } = use(ScreenServicesContext)
  const links = useService(DesktopLinkProvider)
  const { eligibleForPush, status } = versions
  if (!eligibleForPush) return null
  const isPending = status === RequestStatus.Pending
  const providers = [...versions.pushedToProviders]
  const pushTo = (provider: ExternalService) =>
    runIfOnline(() => {
      trackClick(`push_to_${provider}`)
      void versions.pushToProvider(provider)
    })
  if (providers.length === 0) {
    const setUp = () => {
      trackClick('push_to_device')
      openSetUp(links.rideSyncUrl(), () => trackClick('cancel'))
    }
    return <PushButton onClick={setUp}>{translate(texts.toDevice)}</PushButton>
  }
  const [first, ...others] = providers
  if (first && others.length === 0) {
    const [provider, isPushed] = first
    const name = externalServiceDisplayName(provider)
    if (isPushed) return <Pushed>{translate(texts.pushedTo, { name })}</Pushed>
    return (
      <PushButton isLoading={isPending} onClick={() => pushTo(provider)}>
        {translate(texts.to, { name })}
      </PushButton>
    )
  }
  const isPushed = providers.some(([, pushed]) => pushed)
  return (
    <>
      {isPending && <LoadingSpinner size={16} />}
      <MenuButton
        level="large"
        placement="top-end"
        disabled={isPending}
        {...(isPushed && pushedLook)}
        entries={providers.map(([provider, pushed]) => (
          <MenuItem key={provider} isDisabled={pushed} icon={pushed ? CheckmarkIcon : PushIcon} onClick={() => pushTo(provider)}>
            {translate(pushed ? texts.pushedTo : texts.to, { name: externalServiceDisplayName(provider) })}
          </MenuItem>
        ))}
      >
        {isPushed ? <CheckmarkIcon color="green3" /> : <PushIcon />}
        {translate(isPushed ? texts.pushedToDevice : texts.toDevice)}
      </MenuButton>
    </>
  )
})

const pushedLook = { variant: 'secondary', style: { color: colorPalette.green3, borderColor: colorPalette.green3 } } as const

const PushButton = ({ children, ...props }: Parameters<typeof Button>[0]) => (
  <Button level="large" {...props}>
    <PushIcon />
    {children}
  </Button>
)

const Pushed = ({ children }: { children: string }) => (
  <Button level="large" {...pushedLook} aria-disabled>
    <CheckmarkIcon color="green3" />
    {children}
  </Button>
)

const openSetUp = (address: string, onCancel: () => void) =>
  modalStore.openModal({
    basicModalProps: {
      title: translate(texts.setUpTitle),
      text: translate(messages.pushNotice),
      primaryButton: {
        content: translate(texts.addDevice),
        onClick() {
          openExternalUrl(address)
          modalStore.closeModal()
        },
      },
      secondaryButton: {
        content: translate(footer.cancel),
        onClick() {
          onCancel()
          modalStore.closeModal()
        },
      },
    },
  })

type PushStatus = readonly { type: ExternalService; pushed: boolean }[]

/**
 * Text that says to which external services a planned workout is sent automatically, and which have received it. Services that fetch
 * workouts themselves are never shown as pending.
 */
export const ProviderPushStatusText = observer(({ providersSyncStatus }: { providersSyncStatus: PushStatus }) => (
  <div>
    {pushStatusLines(providersSyncStatus).map(([id, names]) => (
      <Paragraph key={id} level="small">
        <InlineElementText id={id} values={{ names }} components={[<b key="names" />]} />
      </Paragraph>
    ))}
  </div>
))

export function pushStatusLines(providers: PushStatus): [message: string, names: string][] {
  const { Zwift } = ExternalService
  const namesOf = (isPushed: boolean) =>
    providers.filter(({ type, pushed }) => pushed === isPushed && type !== Zwift).map(({ type }) => type)
  const lines: [string, ExternalService[]][] = [
    [texts.scheduledFor, namesOf(false)],
    [texts.syncedWith, providers.some(({ type, pushed }) => pushed && type === Zwift) ? [Zwift] : []],
    [texts.sentTo, namesOf(true)],
  ]
  const list = new Intl.ListFormat(displayLanguage(), { type: 'conjunction' })
  return lines.filter(([, types]) => types.length > 0).map(([id, types]) => [id, list.format(types.map(externalServiceDisplayName))])
}
