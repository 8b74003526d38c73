import type { MacBrowserJobsSnapshot, MacBrowserJobsState } from '../../../types'
import { type ActionState, withoutId } from '../../settings/requests'

export type MacBrowserJobsView = ActionState & { snapshot?: MacBrowserJobsSnapshot }

export type MacBrowserJobsEvent =
  | { type: 'load'; id: number }
  | { type: 'loaded' | 'result'; id: number; snapshot?: MacBrowserJobsSnapshot }
  | { type: 'update'; value: Partial<MacBrowserJobsState> }
  | { type: 'begin' | 'finish'; id: number; changing: boolean }
  | { type: 'error'; id: number; message: string }

/** `busy` means that the setting is changing, whatever a sign-in does meanwhile. */
export function macBrowserJobsReducer(
  state: MacBrowserJobsView,
  event: MacBrowserJobsEvent,
): MacBrowserJobsView {
  const { snapshot, isBusy, ids } = state
  if (event.type === 'update') return { ...state, snapshot: { ok: true, ...snapshot, ...event.value } }
  if (event.type === 'load') return { ...state, ids: [...ids, event.id] }
  if (event.type === 'begin')
    return { snapshot, isBusy: isBusy || event.changing, error: '', ids: [...ids, event.id] }
  if (!ids.includes(event.id)) return state
  switch (event.type) {
    case 'loaded':
      return { ...state, snapshot: event.snapshot ?? snapshot, ids: withoutId(ids, event.id) }
    case 'result':
      return { ...state, snapshot: event.snapshot }
    case 'error':
      return { ...state, error: event.message }
    case 'finish':
      return { ...state, isBusy: isBusy && !event.changing, ids: withoutId(ids, event.id) }
  }
}

export function jobsStatusLine({
  job,
  enabled,
  unavailable,
  signedIn,
}: Partial<MacBrowserJobsSnapshot> = {}): string {
  if (job) return `Browsing ${job.host}`
  if (enabled && unavailable) return 'Not available on your account yet'
  return enabled && !signedIn ? 'Signed out of Nuvro. Sign in to use it.' : ''
}
