import type { PaneArgs } from '../../../types'

export type PaneCommand = Omit<PaneArgs, 'pane'>

export const APP_PREFIX = /^\/app(?:\s+|$)/i
const OPEN_BESIDE = /^open\s+(?:(.*?)\s+)?(?:in (?:the )?(?:side|app) pane|beside (?:this |the )?chat)$/i
const OPEN_CATALOG = /^(?:open|show) (?:my |the )?apps$/i

/** Turns typed text into an operation of the pane. Without "/app" or `allowsPlain`, it can only open an app. */
export function parseAppPaneCommand(typed: string, allowsPlain = false): PaneCommand | undefined {
  const isPrefixed = APP_PREFIX.test(typed.trim())
  const words = typed.trim().replace(APP_PREFIX, '') || (isPrefixed ? 'open' : '')
  // Keeps the full stop of a text to fill in.
  const command = /^fill /i.test(words) ? words : words.replace(/[.!]$/, '')

  const beside = OPEN_BESIDE.exec(command)
  if (beside) return opening(beside[1]?.replace(/^(?:my|the) /i, ''))
  if (OPEN_CATALOG.test(command)) return opening()
  if (isPrefixed && /^open(?:\s|$)/i.test(command)) return opening(command.slice('open'.length))
  if (!isPrefixed && !allowsPlain) return undefined

  if (/^(?:read|show) (?:this|the|my) app$/i.test(command) || (isPrefixed && /^read$/i.test(command)))
    return { action: 'read' }
  const [, control] = /^(?:click|press)\s+(.+)$/i.exec(command) ?? []
  if (control) return { action: 'click', ref: unquoted(control) }
  const [, field, text = ''] = /^fill\s+(["“][^"”]+["”]|.+?)\s+with\s+(.+)$/is.exec(command) ?? []
  if (field) return { action: 'fill', ref: unquoted(field), text: unquoted(text) }
  const [, direction] = /^scroll (?:(?:the |this )?app )?(up|down)$/.exec(command.toLowerCase()) ?? []
  return direction ? { action: 'scroll', direction: direction as 'up' | 'down' } : undefined
}

const opening = (name = ''): PaneCommand => ({ action: 'open', ...(name.trim() && { app: name.trim() }) })

const unquoted = (text: string): string => text.replace(/^["“](.*)["”]$/s, '$1')
