import type { DesktopLinkProvider } from '../../api/links'
import { PerceivedEffort } from '../../domain/rides/survey/survey-elements'
import type { WorkoutCompletePanelProps } from './celebration'

interface Article {
  /** Last part of the article's address in the blog. */
  path: string
  title: string
  why: string
}

const sleep = { path: 'sleep', title: 'Sleep and Training', why: 'Sleep is when your body gets stronger.' }

/** Articles from the blog, by the rider's answer to the survey. They are in English only, as only administrators see them. */
const articles: Partial<Record<PerceivedEffort, Article>> = {
  [PerceivedEffort.Time]: { path: 'time', title: 'Training With Little Time', why: 'Short workouts count, too.' },
  [PerceivedEffort.Intensity]: { path: 'intensity', title: 'Pacing Hard Workouts', why: 'Hard intervals can be learned.' },
  [PerceivedEffort.Fatigue]: { path: 'training-fatigue', title: 'Training Fatigue', why: 'Rest is a part of your training.' },
  [PerceivedEffort.Nutrition]: {
    path: 'nutrition',
    title: 'Eating for Your Workout',
    why: 'What you eat before and on the bike carries you.',
  },
  [PerceivedEffort.Sleep]: sleep,
  [PerceivedEffort.Stress]: { path: 'stress-and-motivation', title: 'Stress and Motivation', why: 'A busy day is felt on the bike.' },
  [PerceivedEffort.Sick]: { path: 'illness', title: 'Training After an Illness', why: 'Come back slowly, and you are back sooner.' },
  [PerceivedEffort.Injured]: { path: 'injury', title: 'Training After an Injury', why: 'Let it heal before you go on.' },
  [PerceivedEffort.DeviceIssue]: { path: 'devices', title: 'Trouble With Devices', why: 'Most devices only need a fresh start.' },
  [PerceivedEffort.Other]: { path: 'bad-days', title: 'Bad Days on the Bike', why: 'Everybody has them.' },
}

/** Chooses an article from the blog that may help the rider next time, by their answer to the survey after the ride. */
export function educationFor(kind: PerceivedEffort, links: Pick<DesktopLinkProvider, 'articleUrl'>): Partial<WorkoutCompletePanelProps> {
  const { path, title, why } = articles[kind] ?? sleep
  return { ctaDesc: why, ctaLinkText: title, ctaLink: links.articleUrl(path, title) }
}
