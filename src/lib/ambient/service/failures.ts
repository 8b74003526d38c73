import { messageOf } from '../../base/errors'

/** As much of a failure as the logs and the day state keep. */
export const briefly = (error: unknown): string => messageOf(error).slice(0, 200)
