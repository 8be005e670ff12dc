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

/** The member's own camera picture, as the others see it. */
export const LocalAvCard = observer(({ room }: { room: GroupRoom }) => {
  const { controller } = useWorkoutPlayer()
  const settings = useService(MemberSettingService)
  const { mediaDeviceHandler: media, loudestSpeaker, isMaster, showAdminData, photonClient, appVersion } = room
  const isInRoom = Boolean(photonClient)
  // Riders who have left the room may stay on this screen: their camera and microphone aren't watched any longer.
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
