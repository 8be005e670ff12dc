import { translate } from '../../../src/members/locale/catalog'
import { kitElement } from '../../../src/ui/kit/kit-element'
import { Heading, Paragraph } from '../../../src/ui/kit/text'
import { Card } from '../../../src/ui/kit/window-frame/card'
import { messages as navigation } from '../../../src/ui/shell/navigation/messages'
import { Screen } from './screen'
import type { Page } from './visit'
import { askWorkouts, WorkoutCards } from './workouts'

const firstRide = 1887

/** The page that helps new members to their first ride. */
export const gettingStartedPage: Page = async () => {
  const workouts = await askWorkouts()
  return (
    <Screen title={translate(navigation.gettingStarted)}>
      <Steps>
        {steps.map(({ title, text }, index) => (
          <li key={title}>
            <Card>
              <Heading level={7} tag="h2">
                {`${index + 1}. ${title}`}
              </Heading>
              <Paragraph>{text}</Paragraph>
            </Card>
          </li>
        ))}
      </Steps>
      <WorkoutCards workouts={workouts.filter(({ workoutId }) => workoutId === firstRide)} />
    </Screen>
  )
}

const Steps = kitElement('ol')({ display: 'grid', gap: 12, margin: 0, padding: 0, listStyle: 'none' })

const steps = [
  { title: 'Pair Your Trainer', text: 'Turn the pedals, open "Devices" and choose "Pair Device" on your trainer.' },
  { title: 'Choose a Workout', text: 'Open the one below, or any other under "Browse Workouts", and choose "Load Workout".' },
  {
    title: 'Ride',
    text: 'It begins when you pedal. To end it early, choose "…" and "End Workout". Your ride then stands in the calendar.',
  },
]
