/** Tells whether what somebody else has written can be used. */
export type Check<Value> = (value: unknown) => value is Value

export const numeric = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)
export const whole = (value: unknown): value is number => Number.isSafeInteger(value)
/** A second of a workout. */
export const second = (value: unknown): value is number => whole(value) && value >= 0
export const text = (value: unknown): value is string => typeof value === 'string'
export const flag = (value: unknown): value is boolean => typeof value === 'boolean'
export const oneOf =
  <Value>(...values: Value[]): Check<Value> =>
  (value): value is Value =>
    values.includes(value as Value)
export const orNull =
  <Value>(fits: Check<Value>): Check<Value | null> =>
  (value): value is Value | null =>
    value === null || fits(value)
export const optional =
  <Value>(fits: Check<Value>): Check<Value | undefined> =>
  (value): value is Value | undefined =>
    value === undefined || fits(value)
/** Newer applications may send more than is listed. */
export const record =
  <Value extends object>(fields: { [Key in keyof Value]-?: Check<Value[Key]> }): Check<Value> =>
  (value): value is Value =>
    typeof value === 'object' &&
    value !== null &&
    Object.entries<Check<unknown>>(fields).every(([key, fits]) => fits((value as Record<string, unknown>)[key]))
