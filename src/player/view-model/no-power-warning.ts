import { MemberRole } from '../../enums/member'
import { translate } from '../../members/locale/catalog'
import type { NoPowerCardProps } from '../bottom-sheet'
import { messages } from './messages'
import type { WorkoutPlayerViewModel } from './workout-player-view-model'

/** Functions that replace what the buttons of the warning about missing power usually do. */
export interface NoPowerOverrides {
  primaryAction?(): void
  secondaryAction?(): void
}

/** Warns the rider that no device measures their power. They can ride without it. */
export function showNoPowerWarning(player: WorkoutPlayerViewModel, { primaryAction, secondaryAction }: NoPowerOverrides) {
  const { logger, navigation, member, bottomSheetService } = player
  logger.logWithoutIndexing('displayNoPowerWarning')
  navigation.leaveMinimalModeForNow()
  const props: NoPowerCardProps = {
    title: translate(messages.noPower),
    text: translate(member.hasRole(MemberRole.WorkoutLevelsV2EarlyAccess) ? messages.noPowerTextForPlans : messages.noPowerText),
    primaryActionText: translate(messages.goToDevices),
    primaryAction() {
      logger.logWithoutIndexing('No Power Detected -- Pair Devices')
      if (primaryAction) return primaryAction()
      player.closeNoPowerWarning()
      player.resetNoPowerWarning()
      player.navigateToDevices()
    },
    secondaryAction() {
      logger.logWithoutIndexing('No Power Detected -- Ignore')
      if (secondaryAction) {
        secondaryAction()
        return player.setIsShowingIgnoreDeviceModal(false)
      }
      player.closeNoPowerWarning()
      navigation.restoreMinimalMode()
      player.play(true)
    },
  }
  bottomSheetService.open({ props })
}
