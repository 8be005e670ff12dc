// The limits and the default of a bike wheel's circumference, in millimetres. The web service refuses profiles with a value outside of
// them.
export const MIN_WHEEL_CIRCUMFERENCE_MM = 900
export const MAX_WHEEL_CIRCUMFERENCE_MM = 3000
export const DEFAULT_WHEEL_CIRCUMFERENCE_MM = 2096

export const isValidWheelCircumference = (circumference: number): boolean =>
  Number.isInteger(circumference) && circumference >= MIN_WHEEL_CIRCUMFERENCE_MM && circumference <= MAX_WHEEL_CIRCUMFERENCE_MM
