import { expect, test } from 'vitest'
import { MemberService } from '../../members/member-service'
import { DayPickerField } from '../kit/fields/form/day-picker-field'
import { renderScene } from '../kit/gallery/render-scene'
import { standIn, WithPlanning } from '../planning/scene-services'
import { InMemberZone } from './member-zone'

test.each([
  ['America/Denver', 'MM/DD/YYYY'],
  ['Europe/London', 'DD/MM/YYYY'],
])('For a member in %s dates are formatted as %s, in any time zone of the computer', async (timezoneId, placeholder) => {
  const screen = await renderScene(() => (
    <WithPlanning services={[standIn(MemberService, { timezoneId })]}>
      <InMemberZone>
        <DayPickerField label="Date" onChange={() => {}} />
      </InMemberZone>
    </WithPlanning>
  ))
  await expect.element(screen.getByLabelText('Date')).toHaveAttribute('placeholder', placeholder)
})
