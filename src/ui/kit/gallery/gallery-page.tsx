import { createRoot } from 'react-dom/client'
import { Locale } from '../../../enums/member'
import { kitElement } from '../kit-element'
import { Heading } from '../text'
import { PageStyles } from '../theme/page-styles'
import { ThemeProvider } from '../theme/theme-provider'
import { colorPalette, fontFamily, ThemeMode } from '../tokens'
import { readAddress } from './address'
import { allScenes } from './scenes'

const names = Object.keys(await allScenes()).sort()
const asked = { ...readAddress(location.search) }
asked.scene ||= names[0] ?? ''

const search = ({ scene, mode, locale, dir }: typeof asked) => `?${new URLSearchParams({ scene, locale, dir })}&globals=themeMode:${mode}`

const Gallery = () => (
  <Columns>
    <nav>
      <Choices title="Theme" of={Object.values(ThemeMode)} as="mode" />
      <Choices title="Direction" of={['ltr', 'rtl']} as="dir" />
      <Choices title="Language" of={Object.values(Locale)} as="locale" />
      <Choices title="Scene" of={names} as="scene" />
    </nav>
    <iframe title={asked.scene} src={`scene.html${search(asked)}`} />
  </Columns>
)

const Choices = ({ title, of, as }: { title: string; of: string[]; as: keyof typeof asked }) => (
  <section>
    <Heading level={8}>{title}</Heading>
    {of.map((choice) => (
      <a key={choice} href={search({ ...asked, [as]: choice })} aria-current={asked[as] === choice ? 'page' : undefined}>
        {choice}
      </a>
    ))}
  </section>
)

const Columns = kitElement('div')({
  display: 'flex',
  height: '100vh',
  background: colorPalette.grey2,
  fontFamily,
  '& nav': { width: 220, padding: 16, overflow: 'auto' },
  '& section': { display: 'flex', flexWrap: 'wrap', gap: '4px 12px', marginBottom: 16 },
  '& h6, & section:last-child a': { width: '100%' },
  '& a': { color: colorPalette.grey10, fontSize: '1.4rem' },
  '& a[aria-current]': { color: colorPalette.white, fontWeight: 'bold', textDecoration: 'none' },
  '& iframe': { flex: 1, border: 'none' },
})

createRoot(document.getElementById('root') as HTMLElement).render(
  <ThemeProvider mode={ThemeMode.Dark}>
    <PageStyles />
    <Gallery />
  </ThemeProvider>,
)
