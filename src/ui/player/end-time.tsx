import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { translate } from '../../members/locale/catalog'
import { PlayerStage } from '../../player/commands'
import { currentTheme } from '../kit/theme/theme'
import { messages } from './messages'
import { useWorkoutPlayer } from './provider'

/** Shows the time of day at which the ride will end. While the ride hasn't started or is paused, that becomes later and later. */
export const EndTime = observer(() => {
  const { controller } = useWorkoutPlayer()
  const { remainingTicks, stage } = controller
  const { locale } = currentTheme()
  const [, setNow] = useState(0)
  useEffect(() => {
    if (stage !== null && stage !== PlayerStage.Paused) return
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [stage])
  if (!remainingTicks) return null
  const end = DateTime.local().plus({ seconds: remainingTicks }).toLocaleString(DateTime.TIME_SIMPLE, { locale })
  return translate(messages.endsAt, { end })
})
