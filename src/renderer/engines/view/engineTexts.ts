/** How the engines view words what the connection status says. */

import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../lib/base/durations'
import { capitalizeLabel } from '../engineSettings'

const CONNECTED = ['connected', 'connected_authorized_lane', 'ready_for_confirmed_turn', 'live_proved']

const NAMES = new Map([
  ['devin', 'Devin'],
  ['claude-acp', 'Claude ACP'],
  ['codex-acp', 'Codex ACP'],
  ['cursor', 'Cursor'],
  ['cursor-acp', 'Cursor ACP'],
  ['grok', 'Grok'],
])

export const isConnected = (status = ''): boolean => CONNECTED.includes(status.toLowerCase())

export const statusText = (status = ''): string =>
  status.replace(/[_-]+/g, ' ').trim().toLowerCase() || 'unknown'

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
  const date = { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' } as const
  return new Date(time).toLocaleString(undefined, date).toLowerCase()
}
