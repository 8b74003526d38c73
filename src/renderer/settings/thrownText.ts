import { messageOf } from '../../lib/base/errors'

/** What a panel says of a call that was rejected. */
export const thrownText = (error: unknown, fallback: string): string => messageOf(error) || fallback
