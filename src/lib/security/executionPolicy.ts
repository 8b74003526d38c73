/**
 * Requests that run code or start work by themselves wait for the person. The question is a native one, outside
 * any page, and shows what the channel's handler will really use: a page could add fields that only look like it.
 */
import type { ActionTicketResult, ActionTickets } from './actionTickets'
import { cleanActionIntentKind, isAutonomyPolicyScope } from './actionTickets'
import { type Act, type AllowOnce, describeAct } from './allowOnce'
import { type PageMessage, type PageWindow, windowOfPage } from './pages'

const LONGEST_TOOL = 80

type Payload = Record<string, unknown>

/** What each channel's handler takes from its payload: the places it works in and the words it acts on. */
const EXECUTION_CHANNELS: Record<string, (payload: Payload) => Act> = {
  'tarquen:refresh-acp-test-now': ({ cwd }) => ({ places: [cwd] }),
  'tarquen:run-mission-block': ({ projectPath, documentPath, prompt }) => ({
    places: [projectPath, documentPath],
    words: prompt,
  }),
  'tarquen:run-local-codex-improvement': ({ projectPath }) => ({ places: [projectPath] }),
  // Without one of the two the job works on this application itself, whatever project the page names.
  'tarquen:start-problem-loop': ({ target, kind, projectPath, problem }) => ({
    places: target === 'project' || kind === 'app' ? [projectPath] : [],
    words: problem,
  }),
}

export interface ExecutionPolicyNeeds<Window extends PageWindow> {
  allowOnce: AllowOnce<Window>
  windows: () => readonly Window[]
  isTrustedSender: (message: PageMessage) => boolean
  issueActionIntentTicket: ActionTickets['issueActionIntentTicket']
}

export function createRendererExecutionPolicy<Window extends PageWindow>({
  allowOnce,
  windows,
  isTrustedSender,
  issueActionIntentTicket,
}: ExecutionPolicyNeeds<Window>) {
  const pagesWithQuestion = new Set<number>()

  async function ask(from: PageMessage, message: string, detail: string): Promise<boolean> {
    if (!isTrustedSender(from)) return false
    const page = from.sender.id
    const window = windowOfPage(windows(), page)
    if (!window || pagesWithQuestion.has(page)) return false
    pagesWithQuestion.add(page)
    try {
      return (await allowOnce(window, { message, detail })) && isTrustedSender(from)
    } finally {
      pagesWithQuestion.delete(page)
    }
  }

  async function askToInstall(from: PageMessage, payload: Payload): Promise<boolean> {
    const tool = typeof payload.tool === 'string' ? payload.tool.trim().slice(0, LONGEST_TOOL) : ''
    if (!tool) return false
    return ask(
      from,
      `Allow installing ${tool}?`,
      `Nuvro will run the built-in ${tool} installer on this computer. It downloads and runs the vendor's install script.`,
    )
  }

  return {
    /** Whether the person allows this message; null for a channel that needs no answer of theirs. */
    authorize(channel: string, from: PageMessage, given: unknown): Promise<boolean> | null {
      const payload = (given ?? {}) as Payload
      if (channel === 'tarquen:install-bootstrap-tool') return askToInstall(from, payload)
      const taken = EXECUTION_CHANNELS[channel]?.(payload)
      if (!taken) return null
      const action = channel.replace('tarquen:', '')
      return ask(from, `Allow ${action}?`, describeAct(taken))
    },

    /** A one-use ticket for one privileged action, once the person has allowed it. */
    async requestTicket(from: PageMessage, given: unknown): Promise<ActionTicketResult> {
      const payload = (given ?? {}) as Payload
      const kind = cleanActionIntentKind(payload.kind)
      const scope = payload.scope ? cleanActionIntentKind(payload.scope) : undefined
      if (!kind || (scope !== undefined && !isAutonomyPolicyScope(scope))) {
        return { ok: false, error: 'invalid action intent' }
      }
      const allowed = await ask(
        from,
        `Allow ${kind}?`,
        scope ? `Scope: ${scope}` : 'Allow this desktop action once.',
      )
      return allowed ? issueActionIntentTicket({ kind, scope }) : { ok: false, error: 'Action canceled.' }
    },
  }
}
