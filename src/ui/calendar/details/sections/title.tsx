import { observer } from 'mobx-react-lite'
import { AnimatePresence } from 'motion/react'
import { use } from 'react'
import { trainingZoneNames } from '../../../../domain/progression/zones'
import { ExternalService, RequestStatus } from '../../../../enums/services'
import { displayLanguage, translate } from '../../../../members/locale/catalog'
import { UnstyledButton } from '../../../kit/buttons'
import { focusVisibleRing } from '../../../kit/focus'
import { AlertIcon, CheckmarkIcon, StarIcon } from '../../../kit/icons/icons'
import { kitElement } from '../../../kit/kit-element'
import { formatLevel } from '../../../kit/levels/level-texts'
import { FadeIn } from '../../../kit/motion/fades'
import { NavigationStore } from '../../../kit/side-panel/navigation-store'
import { usePanelNameId } from '../../../kit/side-panel/panel-heading'
import { LoadingSpinner } from '../../../kit/spinner'
import { Heading, LineClamp, Paragraph } from '../../../kit/text'
import { paletteColorForMode } from '../../../kit/tokens'
import { ScreenServicesContext } from '../../../kit/window-frame/screen-services'
import { useService } from '../../../shell/use-view-model'
import { messages } from '../messages'
import { ActivityViewModel } from '../models/ride'
import type { RideDetailViewModel } from '../models/ride-detail'
import { openDetails } from '../open'

/** Title of a details panel: the name of the workout or activity, the workout's difficulty level, and the star that marks favourites. */
export const TitleRow = observer(({ model }: { model: RideDetailViewModel }) => {
  const { trackClick } = use(ScreenServicesContext)
  const { isFavorite, memberWorkout, plannedActivity, workout } = model
  const level = levelText(model)
  return (
    <Row>
      <Texts>
        <Heading id={usePanelNameId()} level={5} tag="h2">
          <Name model={model} />
        </Heading>
        {level && <Paragraph level="small">{level}</Paragraph>}
      </Texts>
      {workout && memberWorkout && !workout.isOutside && !plannedActivity?.isOpenRide && (
        <Star
          type="button"
          aria-label={translate(messages.favorite)}
          aria-pressed={isFavorite}
          onClick={(event) => {
            trackClick('favorite')
            model.toggleIsFavorite(event)
          }}
        >
          <StarIcon
            size={22}
            color={isFavorite ? 'yellow' : undefined}
            fillOpacity={isFavorite ? 1 : 0}
            strokeWidth={45}
            stroke="currentColor"
          />
        </Star>
      )}
    </Row>
  )
})

/**
 * Name of the workout or activity in the title. For a ride recorded here, it's a link to the workout's details, from which the member can
 * return.
 */
const Name = observer(({ model }: { model: RideDetailViewModel }) => {
  const panels = useService(NavigationStore)
  const { name, workout, workoutRecord } = model
  const text = <LineClamp lines={2}>{name}</LineClamp>
  const isOwnRide = workoutRecord && !workoutRecord.isOutsideGfWorkout && workoutRecord.outsideSource !== ExternalService.Zwift
  if (!isOwnRide || !workout) return text
  const { component, props, config } = panels.getSnapshot().sidePanel
  return (
    <NameButton type="button" onClick={() => void openDetails(workout, { panels, back: { component, props, config } })}>
      {text}
    </NameButton>
  )
})

export function levelText(model: RideDetailViewModel): string | null {
  const { workout, plannedActivity } = model
  if (!workout || plannedActivity?.isOpenRide) return null
  if (workout.isTest) return translate(messages.fitnessAssessment)
  const ride = model instanceof ActivityViewModel ? model : null
  const zone = ride ? ride.primaryLevelProgressionId : workout.progressionId
  const level = ride ? ride.primaryLevelValue : workout.progressionLevel
  const name = zone === null ? '' : trainingZoneNames(zone)
  return name && level !== null ? `${name}\u00a0${formatLevel(level, displayLanguage())}` : null
}

/** Banner that says that a ride is being synchronised again, and then whether that worked. */
export const SyncBanner = observer(({ model: { syncStatus } }: { model: RideDetailViewModel }) => (
  <div role="status">
    <AnimatePresence>
      {syncStatus !== RequestStatus.None && (
        <FadeIn key="banner">
          <Banner>
            {syncStatus === RequestStatus.Pending && <LoadingSpinner size={16} isDecorative />}
            {syncStatus === RequestStatus.Success && <CheckmarkIcon size={16} color="green3" />}
            {syncStatus === RequestStatus.Error && <AlertIcon size={16} color="errorDark" />}
            <Paragraph tag="span" level="small">
              {translate(syncTexts[syncStatus])}
            </Paragraph>
          </Banner>
        </FadeIn>
      )}
    </AnimatePresence>
  </div>
))

const syncTexts = {
  [RequestStatus.Pending]: messages.syncing,
  [RequestStatus.Success]: messages.synced,
  [RequestStatus.Error]: messages.syncFailed,
}

const Row = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  flexShrink: 0,
  alignItems: 'center',
  gap: 8,
  minHeight: 68,
  padding: '8px 24px',
  boxSizing: 'border-box',
  background: paletteColorForMode('grey14', 'grey2', mode),
}))

const Texts = kitElement('div')({ flex: 1, minWidth: 0, overflowWrap: 'anywhere' })

const NameButton = kitElement(UnstyledButton)(focusVisibleRing, {
  display: 'block',
  maxWidth: '100%',
  background: 'transparent',
  color: 'inherit',
  font: 'inherit',
  letterSpacing: 'inherit',
  textAlign: 'start',
  '&:hover': { textDecoration: 'underline' },
})

const Star = kitElement(UnstyledButton)(focusVisibleRing, ({ theme: { mode } }) => ({
  display: 'grid',
  placeItems: 'center',
  flexShrink: 0,
  width: 44,
  height: 44,
  marginInlineEnd: -10,
  background: 'transparent',
  color: paletteColorForMode('grey6', 'grey10', mode),
  '&[aria-pressed="true"]': { color: '#fac800' },
}))

/** Banner that covers the title of the details panel, so that nothing moves when it appears. */
const Banner = kitElement('div')(({ theme: { mode } }) => ({
  position: 'absolute',
  insetInline: 0,
  zIndex: 1,
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 8,
  height: 32,
  background: paletteColorForMode('grey13', 'grey4', mode),
}))
