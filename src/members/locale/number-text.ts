import { displayLanguage } from './catalog'

/** With so many decimals, as the active language writes them. Observers follow another language at once. */
export const numberText = (value: number, decimals: number): string =>
  value.toLocaleString(displayLanguage(), { minimumFractionDigits: decimals, maximumFractionDigits: decimals })
