import { observer } from 'mobx-react-lite'
import { translate } from '../../../../members/locale/catalog'
import { AiIcon, InformationIcon } from '../../../kit/icons/icons'
import { kitElement } from '../../../kit/kit-element'
import { Paragraph } from '../../../kit/text'
import { paletteColorForMode } from '../../../kit/tokens'
import { Tooltip } from '../../../kit/tooltip'
import { messages } from '../messages'

/** Banner on the details of a workout that was chosen automatically for this member. */
export const AiDrivenWorkoutBanner = observer(() => (
  <Strip>
    <AiIcon size={16} />
    <Paragraph tag="span" level="small" weight="semibold">
      {translate(messages.aiDriven)}
    </Paragraph>
    <Tooltip
      toggleElement={<InformationIcon size={16} />}
      ariaLabel={translate(messages.aboutAiDriven)}
      text={translate(messages.aiDrivenText)}
    />
  </Strip>
))

const Strip = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 8,
  padding: '6px 24px',
  background: paletteColorForMode('grey13', 'grey4', mode),
}))
