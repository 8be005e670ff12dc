import { css, Global } from '@emotion/react'
import upright from '@fontsource-variable/nunito-sans/wght.css?inline'
import italic from '@fontsource-variable/nunito-sans/wght-italic.css?inline'
import { fontFamily } from '../tokens'

/** Stands once in each page: the font, the text size that the kit counts on, and what becomes of long words. */
export const PageStyles = () => <Global styles={styles} />

// Charts quote the stack's first name too, so the font answers to that instead of its own. The build takes the quotes away.
const [fontName] = fontFamily.split(',')
const fonts = (upright + italic).replace(/'?Nunito Sans Variable'?/g, fontName as string)

// Words that are longer than their line go on in the next one. What has one line only ends with an ellipsis: `oneLine`.
const styles = css`
  ${fonts}
  :root { font-size: 62.5%; }
  /* Japanese has no blanks, and Korean lines end at theirs. */
  :root:lang(ja) { word-break: auto-phrase; }
  :root:lang(ko) { word-break: keep-all; }
  body { margin: 0; font-family: ${fontFamily}; font-size: 1.6rem; overflow-wrap: anywhere; }
`
