import { renderToString } from 'react-dom/server'
import { Locale } from '../../../enums/member'
import { i18n } from '../../../members/locale/catalog'
import { AppThemeProvider } from '../../kit/theme/app-theme-provider'
import { TextStyles } from '../../kit/theme/page-styles'
import { TitleBar } from '../../kit/window-frame/title-bar'
import { emptySignInPage, SignInPage } from './sign-in-page'

/**
 * The empty sign-in page as HTML, by language. The build stores it, so that the sign-in window has its content before its program has loaded.
 */
export const firstFrames = (): Record<string, string> =>
  Object.fromEntries(
    Object.values(Locale).map((language) => {
      i18n.activate(language)
      return [language, renderToString(page)]
    }),
  )

// These are the components that a window has around its screens, without those that are empty at first. The font's files are left out, as the
// page would be drawn later with them. The form fades in so late that the program has usually added the font by then.
const page = (
  <AppThemeProvider>
    <TextStyles />
    <TitleBar>
      <SignInPage {...emptySignInPage} />
    </TitleBar>
  </AppThemeProvider>
)
