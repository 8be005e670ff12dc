import { Locale } from '../../../enums/member'
import { ThemeMode } from '../tokens'

/** Reads the scene and its settings from the address of a gallery page. */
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
