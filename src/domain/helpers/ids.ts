export const EMPTY_ID = '00000000-0000-0000-0000-000000000000'

export const isEmptyId = (id: string | null | undefined): boolean => !id || id === EMPTY_ID
