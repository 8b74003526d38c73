/** The shown campaign stays during a new read, and also beside the message of a failed one. */
import type { CampaignDetail } from '../../../../types'

/** `pending` holds the numbers of the running reads. */
export type CampaignDisplay = { pending: number[] } & (
  | { kind: 'showing'; view: CampaignDetail; message?: never }
  | { kind: 'empty'; view?: never; message?: never }
  | { kind: 'failed'; view?: CampaignDetail; message: string }
)

export type DisplayAction =
  /** Without a view, nothing is shown. */
  | { type: 'show'; view?: CampaignDetail }
  | { type: 'readStarted'; read: number }
  /** Without a view or a message, there was nothing to read. */
  | { type: 'readEnded'; read: number; view?: CampaignDetail; message?: string }
  /** An empty message clears the error. */
  | { type: 'error'; message: string }

export const EMPTY_DISPLAY: CampaignDisplay = { kind: 'empty', pending: [] }

export function campaignDisplayReducer(state: CampaignDisplay, action: DisplayAction): CampaignDisplay {
  const { view, message, pending } = state
  switch (action.type) {
    case 'show':
      if (!action.view) return view ? displayOf(pending, undefined, message) : state
      return action.view === view && !message ? state : displayOf(pending, action.view)
    case 'readStarted':
      return { ...state, pending: [...pending, action.read] }
    case 'readEnded': {
      if (!pending.includes(action.read)) return state
      const others = pending.filter(read => read !== action.read)
      if (action.view) return displayOf(others, action.view)
      return action.message ? displayOf(others, view, action.message) : displayOf(others, undefined, message)
    }
    case 'error':
      return action.message === (message ?? '') ? state : displayOf(pending, view, action.message)
  }
}

function displayOf(pending: number[], view?: CampaignDetail, message?: string): CampaignDisplay {
  if (message) return { kind: 'failed', view, message, pending }
  return view ? { kind: 'showing', view, pending } : { kind: 'empty', pending }
}
