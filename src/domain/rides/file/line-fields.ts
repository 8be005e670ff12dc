/** Reads and writes one kind of line. */
export interface Line<T> {
  /** What the line begins with: the kind, or the long name that older files have for it. */
  readonly kinds: readonly [string, string]
  read(fields: readonly string[]): T
  write(record: T): string
}

/** `read` gets nothing where a line ends early. A field that isn't written is the last one. */
interface Field<T> {
  read(text: string | undefined): T
  write(value: T): string | undefined
}

/** Fields are joined by TAB and stand in the order of the table, behind the kind. */
export function lineOf<T extends object>(
  kind: string,
  oldName: string,
  table: { readonly [P in keyof T]: Field<T[P]> } & { readonly reserved?: typeof reserved },
): Line<T> {
  const fields = Object.entries<Field<any>>(table)
  return {
    kinds: [kind, `GlimmerFenn.Interfaces.${oldName}, GlimmerFenn.Interfaces, Version=1.0.0.0, Culture=neutral, PublicKeyToken=null`],
    read(texts) {
      const record: Record<string, unknown> = {}
      fields.forEach(([name, field], at) => {
        if (field !== reserved) record[name] = field.read(texts[at + 1])
      })
      return record as T
    },
    write: (record) =>
      [kind, ...fields.map(([name, field]) => field.write(record[name as keyof T]))].filter((text) => text !== undefined).join('\t'),
  }
}

/** A second of the ride. A line without one reads as NaN. */
export const tick: Field<number> = {
  read: (text = '') => Number.parseInt(text, 10),
  write: (value) => plain(value),
}

/** 0 where a line has none. */
export const figure: Field<number> = {
  read: (text = '') => Number.parseFloat(text) || 0,
  write: (value) => plain(value),
}

/** A change of intensity and back leaves 56.99999999999999 for 57, so eight decimals count. */
export const percent: Field<number> = {
  read: (text = '') => Number(Number.parseFloat(text).toFixed(8)),
  write: (value) => plain(Number(value.toFixed(8))),
}

/** What was measured, if it was. Without `decimals` it's written with as many as it has. */
export const reading = (decimals?: number, missing = 'null'): Field<number | null> => ({
  read(text = '') {
    const value = decimals === 0 ? Number.parseInt(text, 10) : Number.parseFloat(text)
    return Number.isNaN(value) ? null : value
  },
  write: (value) => (value === null ? missing : plain(value, decimals)),
})

/** A number of an enumeration. Its first value, 0, is left empty. */
export const code: Field<number> = {
  read: (text = '') => Number.parseInt(text, 10) || 0,
  write: (value) => (value ? plain(value) : ''),
}

export const name: Field<string> = {
  read: (text = '') => text,
  write: (value) => value.replace(/[\t\r\n]+/g, ' '),
}

export const flag: Field<boolean> = {
  read(text) {
    const value = text?.toLowerCase()
    if (value !== 'true' && value !== 'false') throw new Error("String is not a boolean -- maybe there's a newline.")
    return value === 'true'
  },
  write: (value) => (value ? 'True' : 'False'),
}

/** One that older lines end before. */
export const laterFlag: Field<boolean> = {
  read: (text) => !!text?.trim() && flag.read(text),
  write: flag.write,
}

/** To the second. */
export const time: Field<Date | null> = {
  read(text = '') {
    const value = new Date(text)
    return Number.isNaN(value.getTime()) ? null : value
  },
  write: (value) => (value ? `${value.toISOString().slice(0, 19)}Z` : 'null'),
}

/** In whole milliseconds. */
export const milliseconds: Field<number[] | null> = {
  read(text = '') {
    const values = text.split(',').map((value) => Number.parseInt(value, 10))
    const numbers = values.filter((value) => !Number.isNaN(value))
    return numbers.length ? numbers : null
  },
  write: (values) => (values?.length ? values.map((value) => plain(value, 0)).join(',') : undefined),
}

/** Its place is kept, but nothing stands there. */
export const reserved: Field<undefined> = {
  read: () => undefined,
  write: () => '0',
}

function plain(value: number, decimals?: number): string {
  if (!Number.isFinite(value)) return '0'
  return decimals === undefined ? String(value) : value.toFixed(decimals)
}
