/** How the engines view words what the connection status says. */

import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../lib/base/durations'
import { localDateFormat } from '../../../lib/base/text/localFormat'
import { capitalizeLabel } from '../engineSettings'

const CONNECTED = ['connected', 'connected_authorized_lane', 'ready_for_confirmed_turn', 'live_proved']

const NAMES = new Map([
  ['claude-acp', 'Claude ACP'],
  ['codex-acp', 'Codex ACP'],
  ['cursor-acp', 'Cursor ACP'],
])

export const isConnected = (status = ''): boolean => CONNECTED.includes(status.toLowerCase())

export const statusText = (status = ''): string =>
  status.replace(/[_-]+/g, ' ').trim().toLowerCase() || 'unknown'

const MEANINGS: Record<string, string> = {
  connected: 'You can choose it in your chats.',
  integrated: 'You can choose it in your chats.',
  connected_authorized_lane: 'You can choose it in your chats.',
  live_proved: 'It has answered a real message, so it works on this computer.',
  ready_for_confirmed_turn: 'It is set up, but has not answered a real message yet.',
  generic_bridge_ready: 'It is set up, but has not answered a real message yet.',
  deferred: 'Nuvro does not use it yet. There is nothing for you to do.',
  metadata_only: 'Nuvro knows of it, but it is not set up on this computer.',
  needs_login: 'Sign in to it in a terminal, then refresh.',
}

/** What a status means for the person. */
export const statusMeaning = (status = ''): string =>
  MEANINGS[
    status
      .trim()
      .toLowerCase()
      .replace(/[\s-]+/g, '_')
  ] ?? ''

export const connectedEngineName = (id: string, label?: string): string =>
  label || NAMES.get(id) || id.split(/[-_]/).map(capitalizeLabel).join(' ')

export function latencyText(ms: number): string {
  if (ms < 1000) return `${Math.max(0, Math.round(ms))} ms`
  return ms < 10_000 ? `${(ms / 1000).toFixed(1)} s` : `${Math.round(ms / 1000)} s`
}

export function lastRefreshText(time: number | undefined, now: number): string {
  if (time === undefined || !Number.isFinite(time)) return 'not refreshed yet'
  const age = now - time
  if (age < MINUTE_MS) return 'just now'
  if (age < HOUR_MS) return `${Math.floor(age / MINUTE_MS)}m ago`
  if (age < DAY_MS) return `${Math.floor(age / HOUR_MS)}h ago`
  return dated(time, now).toLowerCase()
}

const dated = localDateFormat({ month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })
