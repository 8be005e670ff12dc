import type { ReactNode } from 'react'
import { Button } from '../buttons'
import { TextInput } from '../fields/text-input'
import { Column, Narrow, Row } from '../gallery/layout'
import { CalendarIcon, CyclingIcon, DeviceIcon } from '../icons/icons'
import { Paragraph } from '../text'
import type { NavigationStore, PanelConfig } from './navigation-store'
import { SidePanelHeading } from './panel-heading'
import { SelectableRow, SidePanelFooter, SidePanelModal } from './panel-parts'
import { SidePanelLink } from './side-panel-link'
import { WithStore } from './test-side-panel'

const nothing = () => {}

const Panel = ({ headline, collapse, children }: { headline: string; collapse?: boolean; children?: ReactNode }) => (
  <>
    <SidePanelHeading headline={headline} icon={CyclingIcon} sub="60 min" collapse={collapse} />
    <Column style={{ flex: 1, padding: 20 }}>
      <TextInput label="Name" defaultValue={headline} />
      {children}
    </Column>
    <SidePanelFooter>
      <Button>Save</Button>
    </SidePanelFooter>
  </>
)

const openTwo = (config: PanelConfig) => (store: NavigationStore) => {
  void store.openSidePanel(Panel, { headline: 'Baxter' })
  store.openSlideOut(Panel, { headline: 'Alternates', collapse: true }, config)
}

export const Links = () => (
  <WithStore>
    <Row>
      <SidePanelLink asButton component={Panel} props={{ headline: 'Baxter' }}>
        <Paragraph>Workout details</Paragraph>
      </SidePanelLink>
      <SidePanelLink asButton isMenuItem toggleable icon={DeviceIcon} text="Devices" component={Panel} props={{ headline: 'Devices' }} />
      <SidePanelLink asButton disabled component={Panel}>
        <Paragraph color="grey8">Disabled</Paragraph>
      </SidePanelLink>
    </Row>
  </WithStore>
)

export const SlideOutLeft = () => <WithStore open={openTwo({ slideOutSide: 'left' })} />

export const SlideOutRight = () => <WithStore open={openTwo({ slideOutSide: 'right', size: 'medium' })} />

export const SlideOver = () => (
  <WithStore
    open={(store) => {
      void store.openSidePanel(Panel, { headline: 'Baxter' }, { size: 'large' })
      store.openSlideOver(Panel, { headline: 'Repeats' }, { slideOverPanel: 'sidePanel' })
      store.openAuxSlideOut(Panel, { headline: 'Invite' }, { size: 'medium' })
    }}
  />
)

export const Headings = () => (
  <WithStore>
    <Column style={{ width: 420, alignItems: 'stretch' }}>
      <SidePanelHeading headline="Edit Ride" sub="Tuesday" />
      <SidePanelHeading headline="Hill Climb" sub="A race" icon={CyclingIcon} subIcon={CalendarIcon} race />
      <SidePanelHeading icon="logo-badge" headline="Workout" collapse />
      <SidePanelHeading />
      <SelectableRow text="Send to the head unit" onClick={nothing} />
      <SelectableRow text="Selected" selected onClick={nothing} />
    </Column>
  </WithStore>
)

export const Confirmation = () => (
  <Row>
    {[false, true].map((isLoading) => (
      <div key={String(isLoading)} style={{ position: 'relative', width: 320, height: 400 }}>
        <SidePanelModal
          headline="Delete Ride?"
          text="The ride and its analysis go from all your devices."
          isLoading={isLoading}
          onClickPrimary={nothing}
          onClickSecondary={nothing}
        />
      </div>
    ))}
  </Row>
)

export const German = () => (
  <WithStore>
    <Narrow style={{ alignItems: 'stretch' }}>
      <SidePanelHeading headline="Schwellenleistungsbestimmung" sub="Voraussichtlich am Donnerstag" icon={CyclingIcon} />
      <SidePanelHeading headline="Leistungsbestimmung" sub="Donnerstagabend" collapse />
      <SelectableRow text="Schwellenleistungsbestimmungsergebnisse" selected onClick={nothing} />
      <SidePanelLink asButton isMenuItem icon={DeviceIcon} text="Herzfrequenzmessgeräteverwaltung" component={Panel} />
      <div style={{ position: 'relative', height: 400 }}>
        <SidePanelModal
          headline="Schwellenleistungsbestimmungsergebnisse löschen?"
          text="Trainingsbelastungsberechnungsgrundlagen werden dabei ersetzt."
          primaryButtonText="Ergebnisse unwiderruflich löschen"
          onClickPrimary={nothing}
          onClickSecondary={nothing}
        />
      </div>
      <SidePanelFooter>
        <Button variant="secondary">Zurücksetzen</Button>
        <Button>Trainingsplan speichern</Button>
      </SidePanelFooter>
    </Narrow>
  </WithStore>
)
