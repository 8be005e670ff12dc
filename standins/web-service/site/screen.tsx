import { type ReactNode, useState } from 'react'
import { Button, type ButtonProps } from '../../../src/ui/kit/buttons'
import { InlineNotification } from '../../../src/ui/kit/feedback/inline-notification'
import { kitElement } from '../../../src/ui/kit/kit-element'
import { ScrollBox } from '../../../src/ui/kit/scroll-box'
import { Heading } from '../../../src/ui/kit/text'
import { NavBar } from '../../../src/ui/kit/window-frame/nav-bar'

interface ScreenProps {
  title: string
  /** Controls beside the title. */
  controls?: ReactNode
  children?: ReactNode
}

/** Layout of a page with its title in the bar at the top, as in the application's own screens. */
export const Screen = ({ title, controls, children }: ScreenProps) => (
  <Column>
    <NavBar justify="space-between">
      <Heading level={5} tag="h1">
        {title}
      </Heading>
      {controls}
    </NavBar>
    <Middle>
      <ScrollBox>
        <Content>{children}</Content>
      </ScrollBox>
    </Middle>
  </Column>
)

/** A part of a page with a heading. */
export const Section = ({ title, children }: { title: string; children?: ReactNode }) => (
  <section>
    <Heading level={6} tag="h2" style={{ marginBottom: 12 }}>
      {title}
    </Heading>
    {children}
  </section>
)

interface WorkButtonProps extends Omit<ButtonProps, 'onClick' | 'isLoading'> {
  work: () => Promise<unknown>
}

/** A button that is disabled while its work is running, and shows an error if that fails. */
export function WorkButton({ work, ...props }: WorkButtonProps) {
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<string>()
  const start = async () => {
    setBusy(true)
    setError(undefined)
    await work().catch(({ message }: Error) => setError(message))
    setBusy(false)
  }
  return (
    <>
      <Button isLoading={isBusy} onClick={() => void start()} {...props} />
      {error && <InlineNotification type="error">{error}</InlineNotification>}
    </>
  )
}

const Column = kitElement('div')({ display: 'flex', flexDirection: 'column', height: '100vh' })
const Middle = kitElement('main')({ flex: 1, minHeight: 0 })
const Content = kitElement('div')({ display: 'grid', gap: 32, maxWidth: 1240, padding: 24 })

/** A grid of cards with as many columns as fit. */
export const Cards = kitElement('ul')({
  display: 'grid',
  gridTemplateColumns: 'repeat(auto-fill, minmax(min(100%, 340px), 1fr))',
  alignItems: 'start',
  gap: 8,
  margin: 0,
  padding: 0,
  listStyle: 'none',
})

export const ButtonRow = kitElement('div')({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 16 })
