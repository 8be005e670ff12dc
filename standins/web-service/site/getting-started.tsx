import { translate } from '../../../src/members/locale/catalog'
import { Heading, Paragraph } from '../../../src/ui/kit/text'
import { Card } from '../../../src/ui/kit/window-frame/card'
import { messages as navigation } from '../../../src/ui/shell/navigation/messages'
import { Screen } from './screen'
import type { Page } from './visit'
import { askWorkouts, WorkoutCards } from './workouts'

const firstRide = 1887

/** The way to a first ride. */
export const gettingStartedPage: Page = async () => {
  const workouts = await askWorkouts()
  return (
    <Screen title={translate(navigation.gettingStarted)}>
      {steps.map(({ title, text }, index) => (
        <Card key={title}>
          <Heading level={7} tag="h2">
            {`${index + 1}. ${title}`}
          </Heading>
          <Paragraph>{text}</Paragraph>
        </Card>
      ))}
      <WorkoutCards workouts={workouts.filter(({ workoutId }) => workoutId === firstRide)} />
    </Screen>
  )
}

const steps = [
  { title: 'Pair Your Trainer', text: 'Turn the pedals, open "Devices" and choose "Pair Device" on your trainer.' },
  { title: 'Choose a Workout', text: 'Open the one below, or any other under "Browse Workouts", and choose "Load Workout".' },
  { title: 'Ride', text: 'Choose "Start" and pedal. Your ride is saved every second, and stands in the calendar when you end it.' },
]
