import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { Column } from '../../kit/gallery/layout'
import { Modal } from '../../kit/modal/modal'
import { AfterRide } from '../test-window'
import { AutoSaveField } from './auto-save-field'
import { profileForTests } from './test-profile'
import { UpdateFtpModal } from './update-ftp-modal'
import { VerifyBiometricsScreen } from './verify-biometrics'

const nothing = () => {}

function Verify({ member = {}, ...size }: { member?: object; width?: number; height?: number }) {
  const [{ bound }] = useState(() => profileForTests(member))
  return (
    <AfterRide {...size} services={bound}>
      <VerifyBiometricsScreen onUpdated={nothing} />
    </AfterRide>
  )
}

export const Verification = () => (
  <>
    <Verify member={{ weightKg: 10 }} />
    <Verify member={{ dateOfBirth: null, isMetric: false, weightKg: 10 }} />
    <Verify width={1920} height={1080} />
  </>
)

/** All fields of the profile form. The application itself doesn't show it: members edit their profile on a page of the web application. */
export const Account = observer(() => {
  const [{ account: form }] = useState(profileForTests)
  const common = { viewModel: form, blurOnEnter: true }
  return (
    <Column style={{ width: 368, alignItems: 'stretch' }}>
      <AutoSaveField {...common} field="firstName" label="First Name" value={form.firstName} />
      <AutoSaveField {...common} field="lastName" label="Last Name" value={form.lastName} saved />
      <AutoSaveField
        {...common}
        field={'gender'}
        label={'Gender'}
        valueType={'number'}
        defaultValue={form.gender}
        value={form.gender}
        options={form.genders.map(({ id, name }) => ({ value: id, label: name }))}
      />
      <AutoSaveField {...common} field="ftp" label="FTP" type="number" valueType="number" value={form.ftp} />
      <AutoSaveField {...common} field="weight" label="Weight" type="number" valueType="number" precision={1} value={form.weight} />
      <AutoSaveField {...common} field="timezone" label="Time Zone" value={form.timezone} disabled />
    </Column>
  )
})

export const ConfirmFtp = () => (
  <Modal isShown>
    <UpdateFtpModal primaryAction={nothing} secondaryAction={nothing} />
  </Modal>
)

export const German = () => <Verify member={{ weightKg: 10, dateOfBirth: null }} />
