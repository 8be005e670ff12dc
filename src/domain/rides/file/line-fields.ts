/** Reads and writes one kind of line in a ride's file, such as the lines for its seconds. */
export interface Line<T> {
  /** How lines of this kind begin: with a digit, or with a long name in older files. */
  readonly kinds: readonly [string, string]
  read(fields: readonly string[]): T
  write(record: T): string
}

/**
 * How one field of a line is read and written. `read` gets undefined if the line ends before the field; if `write` returns undefined, the
 * field is left out, which only the last one may be.
 */
interface Field<T> {
  read(text: string | undefined): T
  write(value: T): string | undefined
}

/** Describes one kind of line in a ride's file: how it begins, and its fields in order. Tabs separate them. */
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

/** A field with the second of the ride to which the line belongs. It reads as NaN if it's missing. */
export const tick: Field<number> = {
  read: (text = '') => Number.parseInt(text, 10),
  write: (value) => plain(value),
}

/** A number field that reads as 0 if it's missing in the line. */
export const figure: Field<number> = {
  read: (text = '') => Number.parseFloat(text) || 0,
  write: (value) => plain(value),
}

/** A percentage with eight decimals: when the rider changes the intensity and back, 57 becomes 56.99999999999999. */
export const percent: Field<number> = {
  read: (text = '') => Number(Number.parseFloat(text).toFixed(8)),
  write: (value) => plain(Number(value.toFixed(8))),
}

/** A field with a sensor's reading, or null. It's written with the given number of decimals, or unrounded without one. */
export const reading = (decimals?: number, missing = 'null'): Field<number | null> => ({
  read(text = '') {
    const value = decimals === 0 ? Number.parseInt(text, 10) : Number.parseFloat(text)
    return Number.isNaN(value) ? null : value
  },
  write: (value) => (value === null ? missing : plain(value, decimals)),
})

/** A field with the number of an enumeration's value. 0 is written as an empty field. */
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

/** A boolean field that older files lack. It then reads as false. */
export const laterFlag: Field<boolean> = {
  read: (text) => !!text?.trim() && flag.read(text),
  write: flag.write,
}

/** A field with a time in UTC, in whole seconds. */
export const time: Field<Date | null> = {
  read(text = '') {
    const value = new Date(text)
    return Number.isNaN(value.getTime()) ? null : value
  },
  write: (value) => (value ? `${value.toISOString().slice(0, 19)}Z` : 'null'),
}

/** A field with a list of whole milliseconds, separated by commas. */
export const milliseconds: Field<number[] | null> = {
  read(text = '') {
    const values = text.split(',').map((value) => Number.parseInt(value, 10))
    const numbers = values.filter((value) => !Number.isNaN(value))
    return numbers.length ? numbers : null
  },
  write: (values) => (values?.length ? values.map((value) => plain(value, 0)).join(',') : undefined),
}

/** A field that older releases used. It's written as 0 and not read. */
export const reserved: Field<undefined> = {
  read: () => undefined,
  write: () => '0',
}

function plain(value: number, decimals?: number): string {
  if (!Number.isFinite(value)) return '0'
  return decimals === undefined ? String(value) : value.toFixed(decimals)
}
