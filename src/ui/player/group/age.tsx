import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { DesktopLinkProvider } from '../../../api/links'
import { messages as roomMessages } from '../../../groupride/messages'
import { translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import { DateDropdown } from '../../kit/fields/form/date-dropdown'
import { WarningIcon } from '../../kit/icons/icons'
import { InlineElementText } from '../../kit/inline-element-text'
import { kitElement } from '../../kit/kit-element'
import { ExternalLink } from '../../kit/links'
import { BasicModalContent, ModalButton, ModalFooter } from '../../kit/modal/modal-content'
import { useService } from '../../shell/use-view-model'
import { messages } from './messages'

interface AgeVerificationModalProps {
  onSuccess: () => void
  /** Called when the member is too young to ride with strangers. */
  onFailure: () => void
}

/** Asks for the member's date of birth before their first group workout. */
export const AgeVerificationModal = observer(({ onSuccess, onFailure }: AgeVerificationModalProps) => {
  const members = useService(MemberService)
  const [dateOfBirth, choose] = useState(() => members.current?.dateOfBirth ?? null)
  const [isSaving, setSaving] = useState(false)
  const verify = async () => {
    const timestamp = DateTime.utc()
    setSaving(true)
    try {
      await members.updateAndSyncInBackground({ dobAssertion: timestamp, dateOfBirth }, { timestamp })
    } finally {
      setSaving(false)
    }
    if (members.loggedInMember.isOfMinimumAgeForGroupWorkout) onSuccess()
    else onFailure()
  }
  return (
    <BasicModalContent
      title={<span data-testid="ageVerificationModal">{translate(messages.ageVerification)}</span>}
      text={translate(messages.ageText)}
    >
      <Field>
        <DateDropdown date={dateOfBirth} onChange={choose} title={translate(messages.dateOfBirth)} />
      </Field>
      <ModalFooter>
        <ModalButton data-testid="verifyAgeButton" disabled={!dateOfBirth} isLoading={isSaving} onClick={verify}>
          {translate(messages.verifyAge)}
        </ModalButton>
      </ModalFooter>
    </BasicModalContent>
  )
})

export const NotOldEnoughModal = observer(({ onComplete }: { onComplete: () => void }) => {
  const links = useService(DesktopLinkProvider)
  return (
    <BasicModalContent
      preComponent={<WarningIcon size={72} color="red" style={{ marginBottom: 24 }} />}
      title={translate(roomMessages.tooYoung)}
      text={
        <InlineElementText
          id={messages.mistake}
          components={[<span key="link" />, <ExternalLink key="support" underline href={links.requestUrl()} />]}
        />
      }
    >
      <ModalFooter>
        <ModalButton data-testid="closeNotOldEnoughModalButton" onClick={onComplete}>
          {translate(messages.close)}
        </ModalButton>
      </ModalFooter>
    </BasicModalContent>
  )
})

const Field = kitElement('div')({ width: '100%', marginTop: 24, textAlign: 'start' })
