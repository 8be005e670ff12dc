import { observer } from 'mobx-react-lite'
import { use, useState } from 'react'
import { translate } from '../../../members/locale/catalog'
import { MemberSettingService } from '../../../members/member-settings'
import { MemberSettingKey } from '../../../members/setting-keys'
import { Button } from '../../kit/buttons'
import { Checkbox } from '../../kit/fields/checkbox'
import { kitElement } from '../../kit/kit-element'
import { Heading, Paragraph } from '../../kit/text'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { useService } from '../../shell/use-view-model'
import { messages } from './messages'

/** Dialog that welcomes riders to a ramp test in a group, and asks whether the others may see their FTP. */
export const ShareFtp = observer(({ close }: { close: () => void }) => {
  const { logger } = use(ScreenServicesContext)
  const settings = useService(MemberSettingService)
  const [hasRead, setRead] = useState(false)
  const [isShared, share] = useState(() => Boolean(settings.value(MemberSettingKey.GroupShareLiveFtp)))
  const goToWorkout = async () => {
    // If the answer can't be stored, the rider goes on to the test all the same.
    await settings
      .addOrUpdate(MemberSettingKey.GroupShareLiveFtp, isShared, { sync: false })
      .catch((error) => logger('WorkoutPlayer').logWithIndexing("The choice to share the FTP can't be stored:", error))
    close()
  }
  return (
    <Content>
      <Heading level={4} tag="h1">
        {translate(hasRead ? messages.shareFtp : messages.welcome)}
      </Heading>
      <Paragraph>{translate(hasRead ? messages.shareFtpText : messages.welcomeText)}</Paragraph>
      {hasRead ? (
        <>
          <Checkbox
            id="share-ftp"
            label={translate(messages.letView)}
            isChecked={isShared}
            onChange={({ target }) => share(target.checked)}
          />
          <Button onClick={goToWorkout}>{translate(messages.goToWorkout)}</Button>
        </>
      ) : (
        <Button onClick={() => setRead(true)}>{translate(messages.gotIt)}</Button>
      )}
    </Content>
  )
})

const Content = kitElement('div')({ display: 'grid', justifyItems: 'center', gap: 24 })
