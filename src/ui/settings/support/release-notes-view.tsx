import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { SystemInfoProvider } from '../../../core/system-info'
import { displayLanguage, translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { kitElement } from '../../kit/kit-element'
import { ScrollBox } from '../../kit/scroll-box'
import { Heading, HorizontalRule, Paragraph } from '../../kit/text'
import { usePageView } from '../../shell/analytics'
import { ModalService } from '../../shell/service-modal/modal-service'
import { useService } from '../../shell/use-view-model'
import { messages } from './messages'
import { releaseNotes } from './release-notes'

/** Content of the dialog that lists what is new in each version. */
export const ReleaseNotesView = observer(() => {
  usePageView('release_notes')
  const { isWindows } = useService(SystemInfoProvider)
  const { closeModal } = useService(ModalService)
  const list = releaseNotes[isWindows ? 'windows' : 'others']
  const dateText = (date: string) => DateTime.fromISO(date).setLocale(displayLanguage()).toLocaleString(DateTime.DATE_FULL)
  return (
    <>
      <List>
        <ScrollBox level="secondary" gradient>
          <div>
            {list.map(({ version, date, notes }, at) => (
              <article key={version}>
                {at > 0 && <HorizontalRule style={{ marginBlock: 24 }} />}
                <Paragraph level="small">{dateText(date)}</Paragraph>
                <Heading level={6} tag="h2">
                  {translate(messages.version)}: {version}
                </Heading>
                <Notes>
                  {notes.map((note) => (
                    <Paragraph key={note} tag="li">
                      {note}
                    </Paragraph>
                  ))}
                </Notes>
              </article>
            ))}
          </div>
        </ScrollBox>
      </List>
      <Button onClick={closeModal} style={{ alignSelf: 'center', display: 'flex', minHeight: 44, marginInline: 'auto' }}>
        {translate(messages.okay)}
      </Button>
    </>
  )
})

const List = kitElement('div')({
  display: 'grid',
  width: '100%',
  maxHeight: 'min(500px, 60vh)',
  marginBlock: 24,
  textAlign: 'start',
})

const Notes = kitElement('ul')({ margin: '8px 0 0', paddingInlineStart: 24 })
