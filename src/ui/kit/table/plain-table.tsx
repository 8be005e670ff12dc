import { kitElement } from '../kit-element'
import { fontFamily, paletteColorForMode } from '../tokens'

/** A table of a few rows to read, without sorting or selection. */
export const PlainTable = kitElement('table')(({ theme: { mode } }) => ({
  width: '100%',
  borderCollapse: 'collapse',
  color: paletteColorForMode('grey3', 'grey12', mode),
  fontFamily,
  fontSize: 13,
  fontVariantNumeric: 'tabular-nums',
  '& th, & td': { padding: '8px 12px', textAlign: 'start' },
  '& td': { verticalAlign: 'top' },
  '& th': { fontWeight: 600, whiteSpace: 'nowrap' },
  '& tbody tr': { borderTop: `1px solid ${paletteColorForMode('grey13', 'grey4', mode)}` },
  '& tbody tr:nth-of-type(odd)': { background: paletteColorForMode('grey14', 'grey3', mode) },
}))
