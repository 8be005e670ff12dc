import { expect, test } from 'vitest'
import { MemberService } from '../../members/member-service'
import { DayPickerField } from '../kit/fields/form/day-picker-field'
import { renderScene } from '../kit/gallery/render-scene'
import { standIn, WithPlanning } from '../planning/scene-services'
import { InMemberZone } from './member-zone'

test.each([
  ['America/Denver', 'MM/DD/YYYY'],
  ['Europe/London', 'DD/MM/YYYY'],
])('A member of %s writes dates as %s, wherever the computer is', async (timezoneId, placeholder) => {
  const screen = await renderScene(() => (
    <WithPlanning services={[standIn(MemberService, { timezoneId })]}>
      <InMemberZone>
        <DayPickerField label="Date" onChange={() => {}} />
      </InMemberZone>
    </WithPlanning>
  ))
  await expect.element(screen.getByLabelText('Date')).toHaveAttribute('placeholder', placeholder)
})
