import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { ownActorNr } from '../../../groupride/network-manager'
import { translate } from '../../../members/locale/catalog'
import { MemberSettingService } from '../../../members/member-settings'
import { DeviceSettingKey } from '../../../members/setting-keys'
import { NoiseGateIndicator } from '../../settings/audio-video/noise-gate-indicator'
import { useService } from '../../shell/use-view-model'
import { useWorkoutPlayer } from '../provider'
import { messages } from './messages'
import { AdminData, Frame, Name } from './rider-card'
import type { GroupRoom } from './room'
import { StreamVideo } from './stream-video'

/** Shows the member's own camera picture, as the other riders in the group see it. */
export const LocalAvCard = observer(({ room }: { room: GroupRoom }) => {
  const { controller } = useWorkoutPlayer()
  const settings = useService(MemberSettingService)
  const { mediaDeviceHandler: media, loudestSpeaker, isMaster, showAdminData, photonClient, appVersion } = room
  const isInRoom = Boolean(photonClient)
  // Looks for new cameras and microphones only while the member is in the group. After leaving it, they may stay on this screen.
  useEffect(() => (isInRoom ? media.watchForMediaDeviceChanges('LocalAVStream') : undefined), [media, isInRoom])
  const isLoudest = media.microphone.isOn && loudestSpeaker?.actorNr === ownActorNr
  return (
    <Frame id="localAVCard" isLoudest={isLoudest} width={3}>
      {media.audioVideoStream && <StreamVideo stream={media.audioVideoStream} />}
      {(isMaster || showAdminData) && (
        <Name style={{ position: 'absolute', top: 6, insetInlineStart: 6, maxWidth: 'calc(100% - 24px)' }}>
          {isMaster && <b>{translate(messages.host)}</b>}
          {showAdminData && <AdminData actorNr={photonClient?.actorNr} appVersion={appVersion} />}
        </Name>
      )}
      {controller.member.hasAdminRole && (
        <div style={{ position: 'absolute', bottom: 8, insetInlineEnd: 8 }}>
          <NoiseGateIndicator
            isEnabled={settings.value(DeviceSettingKey.NoiseGateEnabled)}
            isMicrophoneOn={media.microphone.isOn}
            isGating={media.isGating}
            isHolding={media.isHolding}
          />
        </div>
      )}
    </Frame>
  )
})
