import { textOf } from '../../base/json/fields'

/** Of a card, where it also names a file, or of a request. */
export const isMindId = (value: unknown): value is string => /^[\w-]{1,80}$/.test(textOf(value))
