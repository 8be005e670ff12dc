/** Translates the system's language to one that browsers know. They have one German for all countries, but two kinds of Spanish. */
export function browserLocale(systemLocale: string): string {
  const { language, script, region } = new Intl.Locale(systemLocale).maximize()
  switch (language) {
    case 'en':
      return systemLocale
    case 'es':
      return region === 'ES' ? 'es' : 'es-419'
    case 'pt':
      return region === 'BR' ? 'pt-BR' : 'pt-PT'
    case 'zh':
      return script === 'Hant' ? 'zh-TW' : 'zh-CN'
    default:
      return language
  }
}
