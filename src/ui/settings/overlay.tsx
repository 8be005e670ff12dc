/*
 * Assembles the settings window from a table that gives each page its label, content, optional
 * notice and optional condition. The current member decides which pages are offered, and
 * `SettingsNavigation` holds the chosen one, so code elsewhere can open a certain page. Mounting
 * the content starts a sync of the member, and unmounting it tells `SettingsStore` that the member
 * has left. Both notices stand outside the scrolling part and stay visible while a page scrolls.
 */
import { observer } from 'mobx-react-lite'
import { type ComponentType, use, useEffect } from 'react'
import { translate } from '../../members/locale/catalog'
import type { Member } from '../../members/member'
import { MemberService } from '../../members/member-service'
import { SyncServiceProxy } from '../../sync/service/sync-service-proxy'
import { kitElement } from '../kit/kit-element'
import { CloseButton } from '../kit/modal/close-button'
import { Modal } from '../kit/modal/modal'
import { ModalTitle } from '../kit/modal/modal-content'
import { ScrollBox } from '../kit/scroll-box'
import { Tabs } from '../kit/tabs'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'
import { usePageView } from '../shell/analytics'
import { useService } from '../shell/use-view-model'
import { MemberFlagsPage } from './admin/member-page'
import { AudioVideoSettingsPage } from './audio-video/page'
import { FeaturesSettingsPage } from './features-page'
import { GeneralSettingsPage } from './general-page'
import { GroupWorkoutSettingsPage } from './group-page'
import { messages } from './messages'
import { SettingsNavigation, SettingsPage } from './navigation'
import { FailureNotice, RestartNotice } from './notification'
import { SettingsStore } from './settings-store'
import { KeyboardShortcutsPage } from './shortcuts-page'

interface Page {
  label: string
  content: ComponentType
  /** Notice above the page of the settings, which doesn't scroll with the page. */
  notice?: ComponentType
  /** Whether this member may see the page. If it's missing, all members may. */
  isFor?: (member: Member) => boolean
}

/**
 * The `Record` type makes the compiler demand an entry for each `SettingsPage`. The order of the
 * tabs comes from the enum, not from this table.
 */
const pages: Record<SettingsPage, Page> = {
  [SettingsPage.General]: { label: messages.general, content: GeneralSettingsPage, notice: RestartNotice },
  [SettingsPage.GroupWorkouts]: {
    label: messages.groupWorkouts,
    content: GroupWorkoutSettingsPage,
    isFor: ({ canDoGroupWorkout }) => canDoGroupWorkout,
  },
  [SettingsPage.AudioVideo]: {
    label: messages.audioVideo,
    content: AudioVideoSettingsPage,
    isFor: ({ canDoGroupWorkout }) => canDoGroupWorkout,
  },
  [SettingsPage.Features]: { label: messages.features, content: FeaturesSettingsPage },
  [SettingsPage.KeyboardShortcuts]: { label: messages.keyboardShortcuts, content: KeyboardShortcutsPage },
  [SettingsPage.Admin]: { label: 'Admin', content: MemberFlagsPage, isFor: ({ isAdmin }) => isAdmin },
}

/** The application's settings, which cover any screen. A ride goes on below them. */
export const SettingsOverlay = observer(() => {
  // `closeSettings` may be taken off its object because the navigation declares it as
  // `actionBound`. The same holds for `changePage` below.
  const { isOpen, closeSettings } = useService(SettingsNavigation)
  return (
    <Modal isShown={isOpen} hide={closeSettings} showCloseIcon={false} testId="settingsModal">
      <Settings />
    </Modal>
  )
})

const Settings = observer(() => {
  const { trackClick } = use(ScreenServicesContext)
  const navigation = useService(SettingsNavigation)
  const store = useService(SettingsStore)
  usePageView('settings')
  const sync = useService(SyncServiceProxy)
  // Fetches the settings when they are opened, as the member may have changed them on another computer.
  useEffect(() => void sync.syncMember(), [sync])
  // The effect only returns a cleanup function, so `leave` runs when the settings go away and not
  // when they open.
  useEffect(() => () => void store.leave(), [store])
  const member = useService(MemberService).current
  // Without a member, pages that have a condition are left out and the others remain.
  const canView = ({ isFor }: Page) => !isFor || (member !== null && isFor(member))
  // For a member with `canDoGroupWorkout` false who isn't an administrator, this leaves General,
  // Features and Keyboard Shortcuts.
  const offered = Object.values(SettingsPage).filter((page) => canView(pages[page]))
  // Shows the first page if this member may not see the page that was open last.
  const currentPage = offered.includes(navigation.currentPage) ? navigation.currentPage : SettingsPage.General
  // The fallback affects only what is shown. The navigation keeps its own page, which appears if
  // the member gets access to it.
  const { label, content: Content, notice: Notice } = pages[currentPage]
  // Only the close button is tracked as a click. When the modal hides itself, it calls
  // `closeSettings` directly.
  const close = () => {
    trackClick('close')
    navigation.closeSettings()
  }
  return (
    <Panel>
      <Head>
        <ModalTitle level={7}>{translate(messages.appSettings)}</ModalTitle>
      </Head>
      <Columns>
        <Tabs
          isVertical
          aria-label={translate(messages.pages)}
          tabs={offered.map((page) => ({ value: page, label: translate(pages[page].label), testId: `${page}Link` }))}
          selected={currentPage}
          onSelect={navigation.changePage}
        />
        <PageColumn role="tabpanel" aria-label={translate(label)}>
          {Notice && <Notice />}
          <FailureNotice />
          <Rest>
            {/* A new `key` for each page scrolls back to its top. */}
            <ScrollBox key={currentPage} level="secondary">
              <PageContent>
                <Content />
              </PageContent>
            </ScrollBox>
          </Rest>
        </PageColumn>
      </Columns>
      <CloseButton testId="closeButton" onClick={close} />
    </Panel>
  )
})

/**
 * The height doesn't depend on the content, so the window keeps its size when pages change. It's
 * 630 pixels in a window 700 high, and 800 in one 1000 high.
 */
const Panel = kitElement('div')({ display: 'flex', flexDirection: 'column', width: 740, maxWidth: '100vw', height: 'min(90vh, 800px)' })

const Head = kitElement('div')({ flexShrink: 0, padding: '14px 56px', textAlign: 'center' })

/**
 * `minHeight: 0` lets the row become smaller than its content. It's needed here and in the two
 * boxes below, or a long page would stretch past the panel instead of scrolling.
 */
const Columns = kitElement('div')({ flex: 1, display: 'grid', gridTemplateColumns: '200px minmax(0, 1fr)', minHeight: 0 })

const PageColumn = kitElement('div')({ display: 'flex', flexDirection: 'column', minHeight: 0 })

const Rest = kitElement('div')({ flex: 1, minHeight: 0 })

const PageContent = kitElement('div')({ padding: '24px 48px 40px' })
