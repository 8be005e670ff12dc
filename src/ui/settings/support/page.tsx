import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { type ComponentType, use } from 'react'
import { DesktopLinkProvider } from '../../../api/links'
import { config } from '../../../core/config'
import { SystemInfoProvider } from '../../../core/system-info'
import { translate } from '../../../members/locale/catalog'
import { MemberSettingKey } from '../../../members/setting-keys'
import { PressableTag } from '../../kit/buttons'
import type { IconProps } from '../../kit/icons/icon'
import { ChevronRightIcon, ExternalLinkIcon } from '../../kit/icons/icons'
import { InlineElementText } from '../../kit/inline-element-text'
import { kitElement } from '../../kit/kit-element'
import { ExternalLink } from '../../kit/links'
import type { PanelConfig, PanelContent } from '../../kit/side-panel/navigation-store'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { SidePanelLink } from '../../kit/side-panel/side-panel-link'
import { HorizontalRule, Paragraph, type ParagraphProps } from '../../kit/text'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { usePageView } from '../../shell/analytics'
import { useMemberSetting } from '../../shell/hooks'
import { ModalService } from '../../shell/service-modal/modal-service'
import { useService } from '../../shell/use-view-model'
import { Scrolling } from '../devices/help/help-text'
import { DeviceHelpCategoriesPage } from '../devices/help/pages'
import { ClearAppDataPanel } from './clear-app-data'
import { messages } from './messages'
import { ReleaseNotesView } from './release-notes-view'

const large: PanelConfig = { size: 'large' }

/** Side panel that lists all ways to get help. */
export const SupportPage = observer(() => {
  usePageView('support')
  const links = useService(DesktopLinkProvider)
  const modals = useService(ModalService)
  const { displayableVersion } = useService(SystemInfoProvider)
  const [hasGarminData] = useMemberSetting(MemberSettingKey.HasGarminActivityData)
  const { trackClick } = use(ScreenServicesContext)
  const showNotes = () => {
    const { openModal, closeModal: onClose } = modals
    openModal({ title: translate(messages.releaseNotes), component: ReleaseNotesView, isDismissable: true, onClose })
  }
  const back: PanelContent = { component: SupportPage }
  const sites = [
    { name: 'contact_support', id: 'contactSupportLink', title: messages.contact, text: messages.contactText, href: links.requestUrl() },
    { name: 'help_center', id: 'helpCenterLink', title: messages.helpCenter, text: messages.helpCenterText, href: links.supportUrl() },
    { name: 'blog', id: 'trainingBlogLink', title: messages.blog, text: messages.blogText, href: links.blogUrl() },
    { name: 'podcast', id: 'podcastLink', title: config.podcastName, text: messages.podcastText, href: links.podcastUrl() },
  ]
  const rules = [
    { name: 'disclaimer', id: 'disclaimerLink', text: messages.disclaimer, href: links.disclaimerUrl() },
    { name: 'privacy_policy', id: 'privacyPolicyLink', text: messages.privacyPolicy, href: links.privacyPolicyUrl() },
    { name: 'refund_policy', id: 'refundPolicyLink', text: messages.refundPolicy, href: links.refundPolicyUrl() },
    { name: 'terms_and_conditions', id: 'termsAndConditionsLink', text: messages.terms, href: links.termsAndConditionsUrl() },
  ]
  const years = [...new Set([config.firstReleaseYear, `${DateTime.now().year}`])].filter(Boolean).join('–')
  const metrics = links.trainingPeaksUrl()
  return (
    <>
      <SidePanelHeading headline={translate(messages.support)} />
      <Scrolling>
        <SidePanelLink component={DeviceHelpCategoriesPage} props={{ back }} config={large} asButton>
          <Entry testId="deviceTroubleshootingText" title={messages.troubleshooting} text={messages.troubleshootingText} />
        </SidePanelLink>
        <HorizontalRule />
        <SidePanelLink component={ClearAppDataPanel} props={{ back }} config={large} asButton>
          <Entry testId="clearAppDataText" title={messages.clearData} text={messages.clearDataText} />
        </SidePanelLink>
        <HorizontalRule />
        {sites
          .filter(({ title }) => title)
          .map(({ name, id, title, text, href }) => (
            <Site key={id} automationId={id} href={href} onClick={() => trackClick(name)}>
              <Entry title={title} text={text} icon={ExternalLinkIcon} />
            </Site>
          ))}
        <HorizontalRule />
        <PressableTag onClick={showNotes}>
          <Entry title={messages.whatsNew} text={messages.whatsNewText} />
        </PressableTag>
        <HorizontalRule />
        <Rules>
          {rules.map(({ name, id, text, href }) => (
            <ExternalLink key={id} automationId={id} href={href} level="small" underline onClick={() => trackClick(name)}>
              {translate(text)}
            </ExternalLink>
          ))}
        </Rules>
        <div>
          <Paragraph level="micro">{displayableVersion}</Paragraph>
          <Paragraph level="micro">
            <InlineElementText
              id={messages.notice}
              values={{ years }}
              components={[
                <ExternalLink key="metrics" href={metrics} level="micro" underline onClick={() => trackClick('trainingpeaks')}>
                  {metrics}
                </ExternalLink>,
              ]}
            />
          </Paragraph>
          {hasGarminData && <Paragraph level="micro">{translate(messages.garmin)}</Paragraph>}
        </div>
      </Scrolling>
    </>
  )
})

interface EntryProps {
  title: string
  text: string
  icon?: ComponentType<IconProps>
  testId?: string
}

const Entry = observer(({ title, text, icon: Sign = ChevronRightIcon, testId }: EntryProps) => (
  <EntryRow>
    <span>
      <Line weight="semibold" data-testid={testId}>
        {translate(title)}
      </Line>
      <Line level="small">{translate(text)}</Line>
    </span>
    <Sign size={16} />
  </EntryRow>
))

const Line = (props: ParagraphProps) => <Paragraph tag="span" style={{ display: 'block' }} {...props} />

const EntryRow = kitElement('span')({
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'space-between',
  gap: 16,
  minHeight: 44,
  textAlign: 'start',
  '& > span:last-child': { flexShrink: 0 },
})

const Site = kitElement(ExternalLink)({ display: 'block' })

const Rules = kitElement('div')({ display: 'flex', flexWrap: 'wrap', gap: '12px 20px' })
