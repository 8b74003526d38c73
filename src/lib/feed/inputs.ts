/** What a window may hand on to a command line or an address. Each reader gives the empty text for anything else. */
import { textOf, trimmedTextOf } from '../base/json/fields'
import { LONG_TEXT_MAX, MESSAGE_MAX, SHORT_TEXT_MAX, THEME_MAX } from './view/records'

/** For comments and posts; the long ones where the source takes them. */
export const REPLY_MAX = SHORT_TEXT_MAX
export const LONG_REPLY_MAX = LONG_TEXT_MAX

const matching = (pattern: RegExp) => (value: unknown) => pattern.exec(trimmedTextOf(value))?.[0] ?? ''

export const safeCardId = matching(/^(?!-)[^\x00-\x1f\x7f]{1,300}$/)
export const safeReplyId = matching(/^[a-z\d][\w-]{0,39}$/i)
export const safeChoice = (value: unknown) => safeReplyId(typeof value === 'number' ? String(value) : value)
export const safeMemberName = matching(/^[a-z\d][\w.-]{0,63}$/i)
export const safeEngineId = matching(/^[a-z\d][\w:./-]{0,79}$/i)
export const safeModelId = matching(/^[a-z\d][\w:./-]{0,119}$/i)
export const safeStreamId = matching(/^[\w-]{1,80}$/)

export const goalText = (value: unknown) =>
  textOf(value)
    .replace(/[\r\n]+/g, ' ')
    .trim()
    .slice(0, THEME_MAX)

export const messageText = (value: unknown) => trimmedTextOf(value).slice(0, MESSAGE_MAX)
