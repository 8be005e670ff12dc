/*
 * Shows a spinner above one of two lines of text. Only the number 0 selects the text for an
 * installation; any other `type`, even undefined or the string "0", gives the one for an update.
 */
import { observer } from 'mobx-react-lite'
import { translate } from '../../../members/locale/catalog'
import { kitElement } from '../../kit/kit-element'
import { Loader } from '../../kit/spinner'
import { Paragraph } from '../../kit/text'
import { messages } from './messages'

/** Says that the database is being prepared after an installation. `type` is a value of `InstallFinishingType`. */
export const InstallFinishingScreen = observer(({ type }: { type: unknown }) => (
  <Middle>
    <Loader variant="dark" />
    <Paragraph level="small" weight="semibold" color="grey15">
      {translate(type === 0 ? messages.install : messages.update)}
    </Paragraph>
  </Middle>
))

/**
 * Fills the window exactly, and hides overflow so that no scroll bar appears.
 */
const Middle = kitElement('main')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 12,
  height: '100vh',
  overflow: 'hidden',
  textAlign: 'center',
})
