import { Locale } from '../../../enums/member'
import { ThemeMode } from '../tokens'

/** Reads from the address of a page of the component gallery which example it shows, and with which settings. */
export function readAddress(search: string) {
  const asked = new URLSearchParams(search)
  const locale = asked.get('locale')
  return {
    scene: asked.get('scene') ?? '',
    mode: asked.get('globals')?.includes('themeMode:light') ? ThemeMode.Light : ThemeMode.Dark,
    locale: Object.values(Locale).find((known) => known === locale) ?? Locale.English,
    dir: asked.get('dir') === 'rtl' ? 'rtl' : 'ltr',
  }
}
