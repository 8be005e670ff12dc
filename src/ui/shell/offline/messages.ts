import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  kilograms: 'Weight (kg)',
  pounds: 'Weight (lbs)',
  nothing: 'No planned activities.',
})
