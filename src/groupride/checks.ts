/** A function that checks whether a value sent by another rider's application has the right type. */
export type Check<Value> = (value: unknown) => value is Value

export const numeric = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)
export const whole = (value: unknown): value is number => Number.isSafeInteger(value)
/** Checks that a value is a second of a workout: a whole number from 0 on. */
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
/**
 * Checks the listed fields of an object that another rider's application has sent. Other fields are allowed, as newer releases may send
 * more.
 */
export const record =
  <Value extends object>(fields: { [Key in keyof Value]-?: Check<Value[Key]> }): Check<Value> =>
  (value): value is Value =>
    typeof value === 'object' &&
    value !== null &&
    Object.entries<Check<unknown>>(fields).every(([key, fits]) => fits((value as Record<string, unknown>)[key]))
