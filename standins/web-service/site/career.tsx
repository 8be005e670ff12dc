import { DateTime } from 'luxon'
import { displayLanguage } from '../../../src/members/locale/catalog'
import { numberText } from '../../../src/members/locale/number-text'
import { kitElement } from '../../../src/ui/kit/kit-element'
import { ProgressionsChart } from '../../../src/ui/kit/levels/progressions-chart'
import { Heading, Label, Paragraph } from '../../../src/ui/kit/text'
import type { CalendarEntry } from '../pages/training'
import { openItem } from './bridge'
import { Cards, Screen, Section } from './screen'
import { ask, rows } from './service'
import { TrainingCard } from './training-card'
import type { Page } from './visit'

/** The page with the member's levels and latest rides. */
export const careerPage: Page = async ({ member }) => {
  const [rides, levels] = await Promise.all([ask<CalendarEntry[]>('pages/rides'), rows('v1/cyclingprogressionlevels')])
  const { firstName, lastName, username, ftp, weightKg, isMetric } = member
  const chart = levels.map(({ id, progressionLevel }) => ({
    progressionId: Number(id),
    initialLevel: 0,
    currentLevel: progressionLevel,
    projectedLevel: 0,
    highlighted: false,
  }))
  return (
    <Screen title={`${firstName} ${lastName}`.trim() || username}>
      <Figures>
        <Figure name="FTP" value={`${numberText(ftp, 0)} W`} />
        <Figure name="Watts per Kilogram" value={numberText(ftp / weightKg, 2)} />
      </Figures>
      <Section title="Levels">
        <Levels>
          <ProgressionsChart data={chart} />
        </Levels>
      </Section>
      <Section title="Last Rides">
        {rides.length === 0 && <Paragraph>Your finished rides will stand here.</Paragraph>}
        <Cards>
          {rides.map((ride) => (
            <li key={ride.id}>
              <TrainingCard training={ride} isMetric={isMetric} date={dayText(ride.day)} onClick={() => openItem({ id: ride.id })} />
            </li>
          ))}
        </Cards>
      </Section>
    </Screen>
  )
}

const dayText = (day: string) =>
  DateTime.fromISO(day).toLocaleString({ weekday: 'short', month: 'short', day: 'numeric' }, { locale: displayLanguage() })

const Figure = ({ name, value }: { name: string; value: string }) => (
  <div>
    <Label>{name}</Label>
    <Heading level={3} tag="p">
      {value}
    </Heading>
  </div>
)

const Figures = kitElement('div')({ display: 'flex', flexWrap: 'wrap', gap: '16px 48px' })
const Levels = kitElement('div')({ maxWidth: 700 })
