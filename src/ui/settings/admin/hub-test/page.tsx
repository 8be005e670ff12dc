/*
 * Shows a dialog for connecting to a SignalR hub, sending test messages and watching messages in a
 * table. HubTest obtains one view model and hands it to Fields and MessageList, so the form, the
 * connection status and the messages live in the model. Edits go back to it through change, show
 * and sortBy, and the observers render again when what they read changes. The only local state is
 * the text of the last failed send.
 */
import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { SignalREndpoint } from '../../../../api/endpoints/signalr'
import { RequestSender } from '../../../../api/request-sender'
import { describeErrorMessage } from '../../../../core/logging/errors'
import { one } from '../../../../core/services'
import { WebMessageName as Name } from '../../../../enums/services'
import { displayLanguage } from '../../../../members/locale/catalog'
import { ISyncService } from '../../../../members/sync-requests'
import { WebMessageBus } from '../../../../sync/hub'
import { Button } from '../../../kit/buttons'
import { ErrorText } from '../../../kit/fields/form/error-text'
import { Select } from '../../../kit/fields/select/select'
import { TextInput } from '../../../kit/fields/text-input'
import { kitElement } from '../../../kit/kit-element'
import { ModalTitle } from '../../../kit/modal/modal-content'
import { ScrollBox } from '../../../kit/scroll-box'
import { PlainTable } from '../../../kit/table/plain-table'
import { SortableTableHeader } from '../../../kit/table/sortable-header'
import { Heading, Paragraph } from '../../../kit/text'
import { useViewModel, withScopedContainer } from '../../../shell/use-view-model'
import { ToggleRow } from '../../rows'
import { Buttons } from '../dev-tools'

import { AiProcessingStatus, HubActivityStatus, HubTestViewModel, type TestedKind, testedKinds } from './model'

const kindNames: Record<TestedKind, string> = {
  [Name.TestParams]: 'Test Message',
  [Name.ActivityProcessingComplete]: 'Activity Processing Complete',
  [Name.WorkoutSyncStatus]: 'Workout Sync Status',
  [Name.PlannedActivityStatusChanged]: 'Planned Activity Status Changed',
  [Name.MemberPersonalRecordsUpdated]: 'Member Personal Records Updated',
}

const HubTest = observer(() => {
  const model = useViewModel(one(HubTestViewModel, [WebMessageBus, SignalREndpoint, RequestSender, ISyncService]))
  // change is called without the model in front of it, and clear and addTestMessage are passed on
  // as click handlers, so all three must work without `this`.
  const { form, change, messages, status, environment, canSend } = model
  const [failure, setFailure] = useState('')
  const send = () => {
    setFailure('')
    // A rejected send is caught here, because the click handler doesn't wait for it. The text
    // stays below the button until the next click on Send clears it.
    model.send().catch((error) => {
      console.error('Failed to send message:', error)
      setFailure(`Failed to send message: ${describeErrorMessage(error)}`)
    })
  }
  return (
    <Content>
      <ModalTitle level={5}>SignalR Test</ModalTitle>
      <Paragraph>
        Environment: <b>{environment}</b>
        <br />
        Status: <b role="status">{status}</b>
      </Paragraph>
      <Buttons>
        <Button disabled={status !== 'Disconnected'} onClick={() => void model.connect()}>
          {status === 'Connecting' ? 'Connecting...' : 'Connect'}
        </Button>
        <Button variant="secondary" onClick={model.clear}>
          Clear Messages
        </Button>
        <Button variant="secondary" onClick={model.addTestMessage}>
          Add Test UI Message
        </Button>
      </Buttons>
      <Select
        aria-label="Message Type"
        options={testedKinds.map((value) => ({ value, label: kindNames[value] }))}
        value={form.kind}
        onChange={(kind) => change({ kind })}
      />
      <FieldGrid>
        <Fields model={model} />
      </FieldGrid>
      <Buttons>
        <Button disabled={!canSend} onClick={send}>
          Send {kindNames[form.kind]}
        </Button>
      </Buttons>
      {failure && <ErrorText>{failure}</ErrorText>}
      <Heading level={7} tag="h2">
        Messages ({messages.length})
      </Heading>
      {messages.length ? (
        <MessageList model={model} />
      ) : (
        <Paragraph level="small">No messages yet. Connect and send some test messages to see them here.</Paragraph>
      )}
    </Content>
  )
})

/** Content of the dialog in which administrators test the messages that the web service pushes to the application. */
export const HubTestPage = withScopedContainer(HubTest)

interface ModelProps {
  model: HubTestViewModel
}

const Fields = observer(({ model: { form, change } }: ModelProps) => {
  // name is both the key read from the form and the key written back: typing 42 into the
  // activityId input calls change({ activityId: '42' }). The text is handed on unparsed, and the
  // label doubles as placeholder if none is given.
  const field = (name: 'activityGuid' | 'activityId' | 'date' | 'workoutId' | 'improvement', label: string, placeholder = label) => (
    <TextInput label={label} placeholder={placeholder} value={form[name]} onChange={({ target }) => change({ [name]: target.value })} />
  )
  const guid = () => field('activityGuid', 'Planned Or Recurring Activity Guid')
  const date = () => field('date', 'Date of activity (YYYY-MM-DD)', 'YYYY-MM-DD')
  const recurring = () => (
    <ToggleRow
      id="hub-test-recurring"
      testId="hubTestRecurring"
      label="Is Recurring"
      isOn={form.isRecurring}
      onChange={(isRecurring) => change({ isRecurring })}
    />
  )
  if (form.kind === Name.ActivityProcessingComplete)
    return (
      <>
        {field('activityGuid', 'Activity Guid')}
        {field('activityId', 'Activity ID')}
      </>
    )
  if (form.kind === Name.WorkoutSyncStatus)
    return (
      <>
        {guid()}
        {date()}
        {recurring()}
      </>
    )
  // TestParams and MemberPersonalRecordsUpdated end here without inputs, which leaves FieldGrid
  // empty and thus hidden.
  if (form.kind !== Name.PlannedActivityStatusChanged) return null
  return (
    <>
      {guid()}
      {recurring()}
      {form.isRecurring && date()}
      <Select
        label="Planned Activity Status"
        placeholder="Select Planned Activity Status"
        options={optionsOf(HubActivityStatus)}
        value={form.status ?? none}
        onChange={(chosen) => change({ status: chosen === none ? null : chosen })}
      />
      {field('workoutId', 'Workout Id', 'Enter new workout id')}
      <Select
        label="AI Status"
        placeholder="Select AI Status"
        options={optionsOf(AiProcessingStatus)}
        value={form.aiStatus ?? none}
        onChange={(chosen) => change({ aiStatus: chosen === none ? null : chosen })}
      />
      {field('improvement', 'Improvement', 'Enter improvement value')}
    </>
  )
})

/**
 * Stands for null in the two drop-down lists of Fields. `?? none` turns null into -1 and onChange
 * turns -1 back into null, while 0 passes through unchanged. No enum member may have the value -1,
 * or choosing it would store null.
 */
const none = -1

/**
 * Object.entries also lists the reverse mapping of a numeric TypeScript enum: { A = 0 } yields
 * ['0', 'A'] and ['A', 0]. Keeping just the entries with a number as value leaves one option, {
 * value: 0, label: 'A' }, after the null option.
 */
const optionsOf = (names: object) => [
  { value: none, label: 'null' },
  ...Object.entries(names).flatMap(([label, value]) => (typeof value === 'number' ? { value, label } : [])),
]

const MessageList = observer(({ model }: ModelProps) => {
  const { shownMessages, names, onlyName, sortField, isDescending } = model
  // Clicking passes just the field, so model.sortBy decides on the direction. A heading other than
  // the sorted one gets null as its order.
  const heading = (field: typeof sortField, text: string) => (
    <SortableTableHeader
      text={text}
      order={field !== sortField ? null : isDescending ? 'descending' : 'ascending'}
      onSort={() => model.sortBy(field)}
    />
  )
  const time = (text?: string) =>
    text ? DateTime.fromISO(text).setLocale(displayLanguage()).toLocaleString(DateTime.DATETIME_MED_WITH_SECONDS) : ''
  // The selected type is added so that it remains an option even if names lacks it, and the Set
  // drops it if it's there already: ['A', 'B'] with 'C' selected gives A, B, C, and with 'A'
  // selected A, B. If nothing is selected, flat removes the empty array. All Types reaches show as
  // null.
  return (
    <>
      <Select
        label="Type"
        options={[
          { value: '', label: 'All Types' },
          ...[...new Set([...names, onlyName ?? []].flat())].map((name) => ({ value: name, label: name })),
        ]}
        value={onlyName ?? ''}
        onChange={(name) => model.show(name || null)}
      />
      <ScrollBox level="secondary" style={{ height: 240 }}>
        <PlainTable aria-label="Messages">
          <thead>
            <tr>
              {heading('name', 'Type')}
              {heading('created', 'Created')}
              {heading('sent', 'Sent')}
              <th scope="col">Params</th>
            </tr>
          </thead>
          <tbody>
            {shownMessages.map(({ name, created, sent, params }, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: they have no name of their own.
              <tr key={at}>
                <td>{name}</td>
                <td>{time(created)}</td>
                <td>{time(sent)}</td>
                <td style={{ width: '100%', overflowWrap: 'anywhere' }}>{JSON.stringify(params)}</td>
              </tr>
            ))}
          </tbody>
        </PlainTable>
      </ScrollBox>
    </>
  )
})

/**
 * border-box counts the padding in the width, which leaves 900 - 2 * 32 = 836 pixels for the
 * content. Cells stay on one line except the last in each row, which holds the params and may
 * wrap.
 */
const Content = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  gap: 16,
  boxSizing: 'border-box',
  width: 900,
  maxWidth: '100%',
  padding: 32,
  '& td': { whiteSpace: 'nowrap' },
  '& td:last-child': { whiteSpace: 'normal' },
})

/**
 * Without the :empty rule, a kind without inputs would leave an extra gap of 16 pixels in the
 * column of Content.
 */
const FieldGrid = kitElement('div')({
  display: 'grid',
  gridTemplateColumns: 'repeat(auto-fill, minmax(320px, 1fr))',
  gap: 12,
  '&:empty': { display: 'none' },
})
