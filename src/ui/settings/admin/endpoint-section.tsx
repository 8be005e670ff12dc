/*
 * Draws two groups of controls, one for the web service and one for its web pages, on top of a
 * view model that keeps the choices and stores them. A selection or a typed port first changes
 * only the view model, and "Save" writes it. Whether a button is enabled follows from comparing
 * the choice with what's stored. The port fields exist only while the local server is selected.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { WebSlot } from '../../../api/hosts'
import { DesktopLinkProvider } from '../../../api/links'
import { FileSystem } from '../../../core/files/file-system'
import { derived, one } from '../../../core/services'
import { SystemInfoProvider } from '../../../core/system-info'
import { callMain } from '../../../core/window-calls'
import { INotices } from '../../../planning/scheduling/calendar-writer'
import { machine } from '../../../platform/machine'
import { Button } from '../../kit/buttons'
import { Select } from '../../kit/fields/select/select'
import { TextInput, type TextInputProps } from '../../kit/fields/text-input'
import { kitElement } from '../../kit/kit-element'
import { Paragraph } from '../../kit/text'
import { useService, useViewModel } from '../../shell/use-view-model'
import { Buttons } from './dev-tools'
import { apiEndpointOptions, EndpointChoices, webSlotOptions } from './endpoints'

/** Form in which administrators choose the server of the web service, and the address of its web pages. Both apply from the next launch. */
export const EndpointSection = observer(() => {
  const systemInfo = useService(SystemInfoProvider)
  // The list has the order of the constructor's parameters: files, links, notices. The link
  // provider is created just for this form, since saving loads the new address into it, and the
  // links of the running window mustn't change yet.
  const [choices] = useViewModel(
    one(EndpointChoices, [FileSystem, derived(FileSystem, (files) => new DesktopLinkProvider(files, systemInfo)), INotices]),
  )
  // `api` and `web` are the choices in the form, perhaps unsaved. The two addresses and `webSlot`
  // describe what's stored, so they decide whether "Delete" is enabled and which address is shown.
  const { api, web, apiAddress, webAddress, webSlot } = choices
  // Selecting a server passes no port, which resets the port to an empty text. For the web service
  // "Save" then waits for a valid port, whereas the web pages accept an empty one as the default.
  // A typed port is trimmed, so " 7175 " arrives as "7175".
  return (
    <>
      <Choice address={apiAddress}>
        <Select
          id="select-endpoint"
          label="Select Api Endpoint"
          placeholder="Select Endpoint"
          options={apiEndpointOptions}
          value={api.slot ?? undefined}
          onChange={(slot) => choices.chooseApi(slot)}
        />
        {api.slot === WebSlot.Local && (
          <PortField
            id="local-host-port"
            placeholder="Enter a port number"
            value={api.port}
            onChange={({ target }) => choices.chooseApi(WebSlot.Local, target.value.trim())}
          />
        )}
      </Choice>
      <Buttons>
        <Button disabled={!choices.canSaveApi} onClick={() => void choices.saveApi()}>
          Save
        </Button>
        <Button variant="secondary" onClick={() => void callMain(machine, 'relaunch-app')}>
          Relaunch
        </Button>
        <Button variant="secondary" disabled={apiAddress === null} onClick={() => void choices.deleteApi()}>
          Delete
        </Button>
      </Buttons>
      <Choice address={webSlot === WebSlot.Prod ? null : webAddress}>
        <Select
          id="select-web-endpoint"
          label="Select Web Endpoint"
          placeholder="Select Endpoint"
          options={webSlotOptions}
          value={web.slot ?? undefined}
          onChange={(slot) => choices.chooseWeb(slot)}
        />
        {web.slot === WebSlot.Local && (
          <PortField
            id="web-local-host-port"
            placeholder="5173"
            value={web.port}
            onChange={({ target }) => choices.chooseWeb(WebSlot.Local, target.value.trim())}
          />
        )}
      </Choice>
      <Buttons>
        <Button disabled={!choices.canSaveWeb} onClick={() => void choices.saveWeb()}>
          Save
        </Button>
        <Button variant="secondary" disabled={webSlot === WebSlot.Prod} onClick={() => void choices.deleteWeb()}>
          Delete
        </Button>
      </Buttons>
    </>
  )
})

/**
 * This mounts when "Local" becomes the selected server, either by a choice in the list or because
 * the stored address is a local one. Only in the first case should it take the focus.
 */
const PortField = (props: TextInputProps) => {
  // Focuses the port field if the administrator has just chosen "Local" in the list above.
  const [isChosenHere] = useState(() => document.activeElement instanceof HTMLSelectElement)
  // The caller's props come last, so they win over the label and the focus set here.
  return <TextInput label="Local Host Port" autoFocus={isChosenHere} {...props} />
}

/** A row of fields that choose an address, with the stored address below. */
const Choice = ({ address, children }: { address: string | null; children: ReactNode }) => (
  <Fields>
    {children}
    {address !== null && (
      <Paragraph level="small" style={{ overflowWrap: 'anywhere' }}>
        {address}
      </Paragraph>
    )}
  </Fields>
)

/**
 * The columns hold the list, the port field and the address. Without a port field, the address
 * moves up to the second column.
 */
const Fields = kitElement('div')({ display: 'grid', gridTemplateColumns: 'repeat(3, minmax(0, 240px))', alignItems: 'center', gap: 12 })
