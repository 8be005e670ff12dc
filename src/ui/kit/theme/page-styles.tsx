import { css, Global } from '@emotion/react'
import upright from '@fontsource-variable/nunito-sans/wght.css?inline'
import italic from '@fontsource-variable/nunito-sans/wght-italic.css?inline'
import { fontFamily } from '../tokens'

/** Global styles, rendered once in each page: the font and the styles of texts. */
export const PageStyles = () => (
  <>
    <Global styles={fonts} />
    <TextStyles />
  </>
)

/** Global styles of texts: the size that all components rely on, the name of the font, and line breaks in long words. */
export const TextStyles = () => <Global styles={texts} />

// The package with the font's files calls the font by another name than `fontFamily`, so the name is replaced. The build may have removed
// the quotes around it.
const [fontName] = fontFamily.split(',')
const fonts = css((upright + italic).replace(/'?Nunito Sans Variable'?/g, fontName as string))

// Words that are longer than their line are broken. Texts that must stay on one line use `oneLine` and end with an ellipsis.
const texts = css`
  :root { font-size: 62.5%; }
  /* Japanese has no spaces between words, and Korean lines break only at spaces. */
  :root:lang(ja) { word-break: auto-phrase; }
  :root:lang(ko) { word-break: keep-all; }
  body { margin: 0; font-family: ${fontFamily}; font-size: 1.6rem; overflow-wrap: anywhere; }
`
