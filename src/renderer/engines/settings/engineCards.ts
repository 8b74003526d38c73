import type { Backend, CliReadiness } from '../../../types'
import { onThisComputer } from '../../ui/machine'
import { engineDisplayLabel } from '../engineNames'
import { isSignedOut } from '../enginePickerGroups'

export interface EngineCard {
  id: Backend
  name: string
  detail: string
  ready: boolean
  /** New chats begin with it. */
  active: boolean
  /** "Check" tries the engine and "Set up" leads to its page. The others open a panel under the card. */
  action: 'Check' | 'Set up' | 'Manage' | 'Connect' | 'Sign in'
}

interface EngineFacts {
  readiness: CliReadiness | undefined
  isCloudReady: boolean
  defaultEngine: Backend
}

/** Other ways to the same engine. */
const CARD_OF: { readonly [Engine in Backend]?: Backend } = {
  'codex-acp': 'codex',
  'nuvro-api': 'nuvro2-pro',
  claude: 'claude-acp',
}

export function engineCards({ readiness, isCloudReady, defaultEngine }: EngineFacts): EngineCard[] {
  const card = (id: Backend, detail: string, ready: boolean, action: EngineCard['action'] = 'Check') => ({
    id,
    name: engineDisplayLabel(id),
    detail: onThisComputer(detail),
    ready,
    active: id === (CARD_OF[defaultEngine] ?? defaultEngine),
    action,
  })
  const agent = (id: 'antigravity' | 'devin' | 'grok') => {
    const { ok = false, detail } = readiness?.[id] ?? {}
    return card(id, detail || whereabouts(ok), ok, ok ? 'Check' : 'Set up')
  }
  const { muse, codex, claude } = readiness ?? {}
  const hasMuseKey = muse?.ok === true
  return [
    card('nuvro2-fast', 'Fast', isCloudReady),
    card('muse', muse?.detail || 'Not connected', hasMuseKey, hasMuseKey ? 'Manage' : 'Connect'),
    isSignedOut(codex)
      ? card('codex', 'Not signed in', false, 'Sign in')
      : card('codex', codex?.detail || whereabouts(codex?.ok), !!codex?.ok, codex?.ok ? 'Manage' : 'Set up'),
    card('nuvro2-pro', 'Thinks longer', true),
    card('nuvro2-max', 'Deepest reasoning', true),
    isSignedOut(claude)
      ? card('claude-acp', 'Not signed in', false, 'Sign in')
      : card(
          'claude-acp',
          claude?.detail || (claude?.ok && claude.accountLabel) || whereabouts(claude?.ok),
          !!claude?.ok,
          claude?.ok ? 'Manage' : 'Set up',
        ),
    agent('antigravity'),
    agent('devin'),
    agent('grok'),
  ]
}

const whereabouts = (isInstalled: boolean | undefined) => (isInstalled ? 'On this Mac' : 'Not installed')
