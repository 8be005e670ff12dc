/** Reads and writes one kind of line in a ride's file. */
export interface Line<T> {
  /** First field of the line: a digit, or the long type name in older files. */
  readonly kinds: readonly [string, string]
  read(fields: readonly string[]): T
  write(record: T): string
}

/**
 * A field of a line. `read` gets undefined if the line ends before the field; `write` returns undefined to leave out the field,
 * which must be the last one.
 */
interface Field<T> {
  read(text: string | undefined): T
  write(value: T): string | undefined
}

/** Describes a line: its kind, then the fields in the order of the table, separated by tabs. */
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

/** Second of the ride. Reads as NaN if the field is missing. */
export const tick: Field<number> = {
  read: (text = '') => Number.parseInt(text, 10),
  write: (value) => plain(value),
}

/** A number that reads as 0 if the field is missing. */
export const figure: Field<number> = {
  read: (text = '') => Number.parseFloat(text) || 0,
  write: (value) => plain(value),
}

/** A percentage with eight decimals, as changing the intensity and back turns 57 into 56.99999999999999. */
export const percent: Field<number> = {
  read: (text = '') => Number(Number.parseFloat(text).toFixed(8)),
  write: (value) => plain(Number(value.toFixed(8))),
}

/** A sensor's reading, or null. It's written with this many decimals, or unrounded without `decimals`. */
export const reading = (decimals?: number, missing = 'null'): Field<number | null> => ({
  read(text = '') {
    const value = decimals === 0 ? Number.parseInt(text, 10) : Number.parseFloat(text)
    return Number.isNaN(value) ? null : value
  },
  write: (value) => (value === null ? missing : plain(value, decimals)),
})

/** Number of an enumeration's value. 0 is written as an empty field. */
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

/** A boolean that is missing in older lines and then reads as false. */
export const laterFlag: Field<boolean> = {
  read: (text) => !!text?.trim() && flag.read(text),
  write: flag.write,
}

/** A time in UTC with whole seconds. */
export const time: Field<Date | null> = {
  read(text = '') {
    const value = new Date(text)
    return Number.isNaN(value.getTime()) ? null : value
  },
  write: (value) => (value ? `${value.toISOString().slice(0, 19)}Z` : 'null'),
}

/** A list of whole milliseconds, separated by commas. */
export const milliseconds: Field<number[] | null> = {
  read(text = '') {
    const values = text.split(',').map((value) => Number.parseInt(value, 10))
    const numbers = values.filter((value) => !Number.isNaN(value))
    return numbers.length ? numbers : null
  },
  write: (values) => (values?.length ? values.map((value) => plain(value, 0)).join(',') : undefined),
}

/** A field that isn't used any more: it's written as 0 and not read. */
export const reserved: Field<undefined> = {
  read: () => undefined,
  write: () => '0',
}

function plain(value: number, decimals?: number): string {
  if (!Number.isFinite(value)) return '0'
  return decimals === undefined ? String(value) : value.toFixed(decimals)
}
