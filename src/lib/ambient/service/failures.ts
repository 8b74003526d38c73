import { messageOf } from '../../base/errors'

/** The part of a failure that the logs and the day state keep. */
export const briefly = (error: unknown): string => messageOf(error).slice(0, 200)
