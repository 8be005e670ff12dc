import { type ReactNode, useState } from 'react'
import { TaggedLoggerFactory } from '../../../core/logging/tagged-logger'
import { fill, newContainer, one, type Service } from '../../../core/services'
import { AudioVideoStreamManager } from '../../../groupride/media/stream-manager'
import { MemberSettingService } from '../../../members/member-settings'
import { ServicesContext } from '../../shell/use-view-model'
import { standIn } from '../devices/test-devices'
import { testSettings } from '../test-settings'

// Provides simulated settings and media devices to the audio and video page, for tests and sample screens. Without `manager`, the browser's
// real devices are used.

interface WithMediaProps {
  given?: ReturnType<typeof testSettings>
  manager?: Service
  children: ReactNode
}

export function WithMedia({ given = testSettings(), manager, children }: WithMediaProps) {
  const [container] = useState(() =>
    fill(newContainer(), given.services, [
      standIn(TaggedLoggerFactory, { makeTaggedLogger: () => ({ log: console.log, logWithoutIndexing() {} }) as never }),
      manager ?? one(AudioVideoStreamManager, [MemberSettingService, TaggedLoggerFactory]),
    ]),
  )
  return <ServicesContext value={container}>{children}</ServicesContext>
}
