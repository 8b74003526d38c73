import { numberOf, trimmedTextOf } from '../../../lib/base/json/fields'
import type { FeedError, FeedResult } from '../../../lib/feed/view/records'
import type { FeedIpcResult } from '../../../types'

export const UNAVAILABLE = { ok: false, error: { status: 404, message: '', unavailable: true } } as const

/** Every request of the feed goes through here. It never rejects; an answer that can't be read is unavailable. */
export async function callFeed<Data>(
  call: () => Promise<FeedIpcResult>,
  read: (data: unknown) => Data | null,
): Promise<FeedResult<Data>> {
  try {
    const answer = await call()
    if (answer.ok !== true) return answer.unavailable ? UNAVAILABLE : { ok: false, error: errorOf(answer) }
    const data = read(answer.data)
    return data === null ? UNAVAILABLE : { ok: true, data }
  } catch {
    return { ok: false, error: { status: 0, message: 'That did not work. Try again.', unavailable: false } }
  }
}

const errorOf = ({ status, message, noTeam, code }: FeedIpcResult): FeedError => ({
  status: numberOf(status) ?? 0,
  message: trimmedTextOf(message),
  unavailable: false,
  ...(noTeam === true && { noTeam }),
  ...(trimmedTextOf(code) && { code }),
})
