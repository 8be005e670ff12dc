import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, type Ref, useState } from 'react'
import ReactSelect, { type AriaLiveMessages, type GroupBase, type Props, type SelectInstance, type StylesConfig } from 'react-select'
import { translate } from '../../../../members/locale/catalog'
import { Layer } from '../../layers/layer'
import { currentTheme } from '../../theme/theme'
import { colorPalette, defaultTextColor, fontFamily, paletteColorForMode, type ThemeMode } from '../../tokens'
import { FieldFrame, type FieldFrameProps, useFieldId } from '../field-frame'
import { fieldPlaceholderColor } from '../field-styles'
import { messages } from '../messages'
import { OptionGroup, SelectClearIndicator, SelectDropdownIndicator, SelectGroupHeading, SelectMenuList } from './select-parts'

/** Props of a list with a search field. Those that aren't declared here go to the list of the library react-select. */
export interface SearchSelectProps<Option> extends Omit<FieldFrameProps, 'icon'>, Omit<Props<Option, false, GroupBase<Option>>, 'isMulti'> {
  /** Id of the text field in which the member searches the list. */
  id?: string
  ref?: Ref<SelectInstance<Option, false>>
}

/** A list in which typing finds an entry. Options are objects with `value` and `label`, or groups of them. */
export const SearchSelect = observer(function SearchSelect<Option>({
  id,
  label,
  hasError = false,
  isDisabled = false,
  className,
  placeholder = translate(messages.select),
  'aria-label': name = label,
  onKeyDown,
  onMenuOpen,
  onMenuClose,
  ...props
}: SearchSelectProps<Option>) {
  const { mode } = currentTheme()
  const inputId = useFieldId(id, label)
  const [isOpen, setOpen] = useState(false)
  const [layer, setLayer] = useState<HTMLElement | null>(null)
  return (
    <FieldFrame id={inputId} label={label} hasError={hasError} isDisabled={isDisabled} className={className}>
      <ReactSelect<Option, false>
        unstyled
        inputId={inputId}
        aria-label={name}
        isDisabled={isDisabled}
        aria-invalid={hasError}
        placeholder={placeholder}
        noOptionsMessage={() => translate(messages.noOptions)}
        screenReaderStatus={({ count }) => translate(messages.options, { count })}
        ariaLiveMessages={announcements}
        styles={looks(mode, Boolean(label)) as StylesConfig<Option, false>}
        components={{
          DropdownIndicator: SelectDropdownIndicator,
          ClearIndicator: SelectClearIndicator,
          GroupHeading: SelectGroupHeading,
          MenuList: SelectMenuList,
          Group: OptionGroup,
          IndicatorSeparator: null,
        }}
        isRtl={document.dir === 'rtl'}
        // Side panels cut off what overflows them, so the open list is drawn in a layer of its own above the page.
        menuPortalTarget={layer}
        menuPosition="fixed"
        menuPlacement="auto"
        onKeyDown={(event) => {
          leaveEscape(event)
          onKeyDown?.(event)
        }}
        onMenuOpen={() => {
          setOpen(true)
          onMenuOpen?.()
        }}
        onMenuClose={() => {
          setOpen(false)
          onMenuClose?.()
        }}
        {...props}
      />
      {/* The layer that the open list is drawn in. It needs no `close` for the Escape key, as react-select closes the list by itself. */}
      <Layer ref={setLayer} isOpen={props.menuIsOpen ?? isOpen} />
    </FieldFrame>
  )
}) as <Option>(props: SearchSelectProps<Option>) => React.ReactNode

/** Keeps a closed list from reacting to the Escape key, which is meant for the dialog or the panel around the list. */
function leaveEscape(event: KeyboardEvent) {
  const isClosed = (event.target as Element).getAttribute('aria-expanded') !== 'true'
  // The library react-select ignores keys that count as handled. Only React's copy of the event is marked so, as the browser's own event
  // must still close the dialog.
  if (event.key === 'Escape' && isClosed) event.defaultPrevented = true
}

/** Texts that screen readers announce while the member uses a list. Those of the library react-select are in English only. */
const announcements: AriaLiveMessages<any, false, any> = {
  guidance: () => '',
  onChange: ({ label = '' }) => label,
  onFocus: ({ label = '' }) => label,
  onFilter: ({ resultsMessage }) => resultsMessage,
}

const looks = (mode: ThemeMode, isLabelled: boolean): StylesConfig => {
  const text = { color: colorPalette[defaultTextColor(mode)], fontFamily, fontSize: '1.6rem', lineHeight: '1.9rem' }
  // Height of the list's icons. It puts them beside the text, which stands lower if the list has a label.
  const icon = { height: isLabelled ? 43 : 32, alignItems: 'center', cursor: 'pointer' }
  return {
    container: (base) => ({ ...base, position: 'static', width: '100%', height: '100%' }),
    control: (base) => ({ ...base, ...text, height: '100%', minHeight: 0, cursor: 'pointer' }),
    valueContainer: (base) => ({ ...base, height: '100%', paddingBlock: isLabelled ? '35px 12px' : 0, paddingInlineStart: 16 }),
    placeholder: (base) => ({ ...base, color: colorPalette[fieldPlaceholderColor(mode)] }),
    indicatorsContainer: (base) => ({ ...base, alignSelf: 'flex-end', paddingInlineEnd: 16, gap: 12 }),
    clearIndicator: (base) => ({ ...base, ...icon }),
    dropdownIndicator: (base) => ({ ...base, ...icon }),
    menuPortal: (base) => ({ ...base, transition: 'none' }),
    menu: (base) => ({
      ...base,
      ...text,
      marginBlock: 4,
      borderRadius: 4,
      background: paletteColorForMode('white', 'grey4', mode),
      boxShadow: '0 4px 16px rgba(0,0,0,0.4)',
    }),
    menuList: (base) => ({ ...base, paddingBottom: 8 }),
    group: (base) => ({ ...base, paddingTop: 8 }),
    option: (base, { isFocused, isSelected, isDisabled }) => ({
      ...base,
      display: 'flex',
      alignItems: 'center',
      minHeight: 40,
      padding: '8px 16px',
      fontWeight: isSelected ? 'bold' : undefined,
      background: isFocused ? paletteColorForMode('grey13', 'grey6', mode) : undefined,
      opacity: isDisabled ? 0.4 : undefined,
      cursor: isDisabled ? 'not-allowed' : 'pointer',
    }),
    noOptionsMessage: (base) => ({ ...base, padding: '8px 16px' }),
  }
}
