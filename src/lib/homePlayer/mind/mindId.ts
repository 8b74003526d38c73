import { textOf } from '../../base/json/fields'

/** The id of a request, or of a card, where it is also a file's name. */
export const isMindId = (value: unknown): value is string => /^[\w-]{1,80}$/.test(textOf(value))
