import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { MemberRole } from '../../enums/member'
import { translate } from '../../members/locale/catalog'
import { kitElement } from '../kit/kit-element'
import { paletteColorForMode } from '../kit/tokens'
import { RoleGate } from '../shell/hooks'
import { messages } from './messages'
import { SettingRow, SettingsSection } from './rows'

/** Settings page that lists the keyboard shortcuts of the workout player. */
export const KeyboardShortcutsPage = observer(() => (
  <>
    <SettingsSection heading={translate(messages.workoutShortcuts)} text={translate(messages.workoutShortcutsText)}>
      <Shortcut title={messages.changeIntensity} text={messages.changeIntensityText} keys={['▲', '▼']} />
      <Shortcut title={messages.toggleText} text={messages.toggleTextText} keys={['W']} />
      <Shortcut title={messages.playPause} text={messages.playPauseText} keys={[translate(messages.spacebar)]} />
      <Shortcut title={messages.toggleHeartRate} text={messages.toggleHeartRateText} keys={['H']} />
    </SettingsSection>
    <SettingsSection heading={translate(messages.trainerShortcuts)} text={translate(messages.trainerShortcutsText)}>
      <Shortcut title={messages.changeMode} text={messages.changeModeText} keys={['T']} />
      <Shortcut title={messages.changeResistance} text={messages.changeResistanceText} keys={['◀', '▶']} />
    </SettingsSection>
    <RoleGate roles={MemberRole.AiSimulation} isExclude>
      <SettingsSection heading={translate(messages.groupShortcuts)} text={translate(messages.groupShortcutsText)}>
        <Shortcut title={messages.microphone} text={messages.microphoneText} keys={['M']} />
        <Shortcut title={messages.video} text={messages.videoText} keys={['V']} />
        <Shortcut title={messages.workoutCode} text={messages.workoutCodeText} keys={['C']} />
      </SettingsSection>
    </RoleGate>
    <RoleGate roles={MemberRole.Employee}>
      <SettingsSection heading={translate(messages.adminShortcuts)} text={translate(messages.adminShortcutsText)}>
        <Shortcut title={messages.turboMode} text={messages.turboModeText} keys={['=']} />
      </SettingsSection>
    </RoleGate>
  </>
))

const Shortcut = observer(({ title, text, keys }: { title: string; text: string; keys: readonly ReactNode[] }) => (
  <SettingRow label={translate(title)} detail={translate(text)}>
    {/* Hides the pictures of the keys from screen readers, as the text already names them. */}
    <Keys aria-hidden>
      {keys.map((key, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they never change.
        <Key key={at}>{key}</Key>
      ))}
    </Keys>
  </SettingRow>
))

const Keys = kitElement('div')({ display: 'flex', flexShrink: 0, justifyContent: 'center', gap: 8, width: 108 })

const Key = kitElement('kbd')(({ theme: { mode } }) => ({
  boxSizing: 'border-box',
  minWidth: 28,
  height: 28,
  paddingInline: 6,
  border: `1px solid ${paletteColorForMode('grey10', 'grey7', mode)}`,
  borderRadius: 4,
  color: paletteColorForMode('grey1', 'grey15', mode),
  font: 'inherit',
  fontSize: '1.2rem',
  lineHeight: '26px',
  textAlign: 'center',
  // In the list of shortcuts, a key with a long name takes the whole column.
  '&:only-child:not(:empty)': { maxWidth: '100%' },
}))
