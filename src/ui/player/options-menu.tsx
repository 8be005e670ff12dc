import { when } from 'mobx'
import { observer } from 'mobx-react-lite'
import { DeviceDiscoveryModel } from '../../devices/model/device-discovery-model'
import { SimulatedDeviceManager, simulatedDeviceRoles } from '../../devices/model/simulated/manager'
import { WorkoutStore } from '../../domain/workouts/stores'
import { translate } from '../../members/locale/catalog'
import { PlayerStage } from '../../player/commands'
import { openDetails } from '../calendar/details/open'
import { MoreIcon } from '../kit/icons/icons'
import { kitElement } from '../kit/kit-element'
import { MenuButton, MenuDivider, MenuItem } from '../kit/menu'
import { useSidePanelService } from '../kit/side-panel/side-panel-context'
import { SimulatedDeviceEditor } from '../settings/devices/simulated'
import { SettingsNavigation } from '../settings/navigation'
import { useService } from '../shell/use-view-model'
import { endWorkoutText, useEndWorkout } from './end-workout'
import { messages } from './messages'
import { useWorkoutPlayer } from './provider'

/** Menu in the player's header with options that riders seldom need. */
export const PlayerOptionsMenu = observer(() => (
  <More
    id="workoutPlayerMoreDropdown"
    data-testid="workoutPlayerMoreDropdown"
    variant="secondary"
    isSquare
    placement="bottom-end"
    aria-label={translate(messages.more)}
    entries={<Entries />}
  >
    <MoreIcon />
  </More>
))

const Entries = observer(() => {
  const { controller, state, groupNetworkManager: room } = useWorkoutPlayer()
  const { openSettings } = useService(SettingsNavigation)
  const { onEndWorkoutClick, isExitDisabled } = useEndWorkout()
  const { aiWorkoutCheckVM, stage, isMinimal, member, workoutId, isGroupWorkout } = controller
  const panels = useSidePanelService()
  const workout = useService(WorkoutStore).getOrFetch(workoutId!)
  const showWorkout = async () => {
    controller.navigateToWorkoutDetails()
    await openDetails(workout!, { panels, isReadOnly: true })
    await when(() => !panels.showSidePanel)
    controller.navigateToWorkoutPlayer()
  }
  return (
    <>
      <MenuItem automationId="devicesDropdownButton" onClick={() => controller.navigateToDevices()}>
        {translate(messages.devices)}
      </MenuItem>
      <MenuItem automationId="workoutDetailsDropdownButton" isDisabled={!workout} onClick={() => void showWorkout()}>
        {translate(messages.workoutDetails)}
      </MenuItem>
      {!isMinimal && (
        <MenuItem automationId="workoutPlayerSettingsButton" onClick={() => openSettings()}>
          {translate(messages.settings)}
        </MenuItem>
      )}
      <MenuItem automationId="endWorkoutDropdownButton" isDisabled={isExitDisabled} onClick={() => void onEndWorkoutClick()}>
        {translate(endWorkoutText(controller))}
      </MenuItem>
      {member.hasAdminRole && stage !== PlayerStage.WorkoutComplete && (
        <>
          <MenuDivider />
          {isGroupWorkout && room?.photonClient && (
            <MenuItem onClick={() => room.photonClient?.addDebugUser()}>Add Group Workout User</MenuItem>
          )}
          <MenuItem onClick={() => controller.debugSeekToEnd()}>Seek to end</MenuItem>
          <MenuItem onClick={() => state.setDebugShowProcessingWorkout(true)}>Show Processing Workout</MenuItem>
          <MenuItem onClick={() => state.toggleDebugShowSurvey()}>Debug Survey</MenuItem>
          {aiWorkoutCheckVM && <MenuItem onClick={() => void aiWorkoutCheckVM.initAdmin()}>Start AI Workout Comparison</MenuItem>}
        </>
      )}
      {simulatedDeviceRoles.some((role) => member.hasRole(role)) && <SimulatedDevices />}
    </>
  )
})

const SimulatedDevices = observer(() => {
  const { openSidePanel } = useSidePanelService()
  const registry = useService(DeviceDiscoveryModel)
  return useService(SimulatedDeviceManager)
    .devices.filter(({ config }) => registry.isDeviceDiscoveredAndConnected(config.id))
    .map((device) => (
      <MenuItem
        key={device.config.id}
        onClick={() => void openSidePanel(SimulatedDeviceEditor, { device, isInWorkoutPlayer: true }, { size: 'medium' })}
      >
        Edit Sim Device {device.config.name}
      </MenuItem>
    ))
})

const More = kitElement(MenuButton)({ alignSelf: 'stretch', minWidth: 44, height: 'auto', minHeight: 0, border: 'none', borderRadius: 0 })
