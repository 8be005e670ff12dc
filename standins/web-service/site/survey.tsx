import { useState } from 'react'
import { PressableTag } from '../../../src/ui/kit/buttons'
import { kitElement } from '../../../src/ui/kit/kit-element'
import { Heading, Paragraph } from '../../../src/ui/kit/text'
import { Card } from '../../../src/ui/kit/window-frame/card'
import { Screen } from './screen'
import { ask } from './service'
import type { Page } from './visit'

interface Answer {
  elementId: number
  text: string
  /** Reasons from which the member can choose after this answer. */
  children: Answer[]
}

/** The page that asks how hard a ride was. The answer changes the member's levels. */
export const surveyPage: Page = async ({ query, goTo, meanwhile, signal }) => {
  const ride = query.get('workoutRecordGuid')
  if (!ride) return <Screen title="No Ride to Rate" />
  meanwhile(
    <Screen title="Rate Your Ride">
      <Paragraph>Your ride is on its way…</Paragraph>
    </Screen>,
  )
  await arrivalOf(ride, signal)
  const save = async (effort: Answer, reason?: Answer) => {
    const time = new Date().toISOString()
    await ask('v2/surveyresponses', 'PUT', {
      id: ride,
      created: time,
      updated: time,
      rpeSurveyElementId: effort.elementId,
      struggleReasonSurveyElementId: reason?.elementId ?? null,
      text: null,
    })
    await goTo('calendar')
  }
  return <Survey answers={await ask<Answer[]>(`v2/surveyresponses/options/${ride}`)} save={save} />
}

/** Seconds to wait until the application has uploaded the ride. */
const longestUpload = 60

/** Waits until the ride has been uploaded, as applications open this page before that. */
async function arrivalOf(ride: string, signal: AbortSignal) {
  for (let seconds = 0; seconds < longestUpload && !signal.aborted; seconds++) {
    const isHere = await ask(`v1/activities/${ride}`).then(
      () => true,
      () => false,
    )
    if (isHere) return
    await new Promise((resolve) => setTimeout(resolve, 1000))
  }
  throw new Error('the ride has not arrived')
}

function Survey({ answers, save }: { answers: Answer[]; save: (effort: Answer, reason?: Answer) => Promise<void> }) {
  const [effort, setEffort] = useState<Answer>()
  const choose = (answer: Answer) => {
    if (effort) void save(effort, answer)
    else if (answer.children.length > 0) setEffort(answer)
    else void save(answer)
  }
  return (
    <Screen title="Rate Your Ride">
      <Choice>
        <Heading level={4} tag="h2">
          {effort ? 'What made it so?' : 'How hard was this ride?'}
        </Heading>
        {(effort?.children ?? answers).map((answer) => (
          <Card key={answer.elementId} element={PressableTag} onClick={() => choose(answer)}>
            <Paragraph weight="semibold">{answer.text}</Paragraph>
          </Card>
        ))}
      </Choice>
    </Screen>
  )
}

const Choice = kitElement('div')({ display: 'grid', gap: 12, maxWidth: 640 })
