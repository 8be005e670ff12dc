import type { DateTime } from 'luxon'
import { useState } from 'react'
import { Button } from '../buttons'
import { DayPickerField } from '../fields/form/day-picker-field'
import { SearchSelect } from '../fields/select/search-select'
import { Column, Row } from '../gallery/layout'
import { InformationIcon } from '../icons/icons'
import { MenuButton, MenuItem, SubMenu } from '../menu'
import { Modal } from '../modal/modal'
import { ModalTitle } from '../modal/modal-content'
import { Tooltip } from '../tooltip'

const sports = ['Ride', 'Run', 'Swim'].map((label) => ({ label, value: label }))

/** A dialog with a menu, lists and a tooltip, to try them out by keyboard and touch. */
export const InADialog = () => {
  const [isShown, setShown] = useState(true)
  const [day, setDay] = useState<DateTime>()
  const [repeat, setRepeat] = useState('Once')
  return (
    <>
      <Button onClick={() => setShown(true)}>Schedule</Button>
      <Modal isShown={isShown} hide={() => setShown(false)}>
        <Column style={{ width: 400, padding: 40 }}>
          <ModalTitle>Schedule</ModalTitle>
          <DayPickerField label="Date" value={day} onChange={setDay} />
          <SearchSelect label="Activity" options={sports} />
          <Row>
            <MenuButton
              variant="secondary"
              entries={
                <>
                  {['Once', 'Every Day'].map((text) => (
                    <MenuItem key={text} isChecked={text === repeat} onClick={() => setRepeat(text)}>
                      {text}
                    </MenuItem>
                  ))}
                  <SubMenu text="Every Week">
                    {['On Tuesdays', 'On Thursdays'].map((text) => (
                      <MenuItem key={text} onClick={() => setRepeat(text)}>
                        {text}
                      </MenuItem>
                    ))}
                  </SubMenu>
                </>
              }
            >
              {repeat}
            </MenuButton>
            <Tooltip toggleElement={<InformationIcon />} ariaLabel="About repeating" text="A workout can return every day or week." />
          </Row>
          <Button stretch="fullWidth">Save</Button>
        </Column>
      </Modal>
    </>
  )
}
