/**
 * Requests that run code or start work by themselves wait for the person. The question is a native one, outside
 * any page, and shows what the channel's handler will really use: a page could add fields that only look like it.
 */
import { hasText, numberOf, textOf } from '../base/json/fields'
import type { ActionTicketResult, ActionTickets } from './actionTickets'
import { cleanActionIntentKind, isAutonomyPolicyScope } from './actionTickets'
import { type Act, type AllowOnce, describeAct, type Question } from './allowOnce'
import { autonomyQuestion, spokenActionQuestion, type Worker } from './autonomyQuestions'
import { type PageMessage, type PageWindow, windowOfPage } from './pages'

const LONGEST_TOOL = 80

type Payload = Record<string, unknown>

/** What each channel's handler takes from its payload: the places it works in and the words it acts on. */
const EXECUTION_CHANNELS: Record<string, (payload: Payload) => Act & { question: string }> = {
  'tarquen:refresh-acp-test-now': ({ cwd }) => ({
    question: 'Start your agents once, to see whether they answer?',
    places: [cwd],
  }),
  'tarquen:run-mission-block': ({ projectPath, documentPath, prompt }) => ({
    question: 'Let an agent carry out this document’s mission?',
    places: [projectPath, documentPath],
    words: prompt,
  }),
  'tarquen:run-local-codex-improvement': ({ projectPath }) => ({
    question: 'Let Codex improve this project once?',
    places: [projectPath],
  }),
  // Without one of the two the job works on this application itself, whatever project the page names.
  'tarquen:start-problem-loop': ({ target, kind, projectPath, problem }) => ({
    question: kind === 'app' ? 'Let an agent build this app?' : 'Let an agent fix this problem?',
    places: target === 'project' || kind === 'app' ? [projectPath] : [],
    words: problem,
  }),
}

export interface ExecutionPolicyNeeds<Window extends PageWindow> {
  allowOnce: AllowOnce<Window>
  windows: () => readonly Window[]
  /** Calls back once when the window's page gives way to another. What it answers ends that. */
  onPageLeft: (window: Window, hear: () => void) => () => void
  isTrustedSender: (message: PageMessage) => boolean
  issueActionIntentTicket: ActionTickets['issueActionIntentTicket']
  findWorker: (projectPath: string, slug: string) => Promise<Worker | undefined>
}

export function createRendererExecutionPolicy<Window extends PageWindow>({
  allowOnce,
  windows,
  onPageLeft,
  isTrustedSender,
  issueActionIntentTicket,
  findWorker,
}: ExecutionPolicyNeeds<Window>) {
  const pagesWithQuestion = new Set<number>()

  async function ask(from: PageMessage, question: Question): Promise<boolean> {
    if (!isTrustedSender(from)) return false
    const page = from.sender.id
    const window = windowOfPage(windows(), page)
    if (!window || pagesWithQuestion.has(page)) return false
    pagesWithQuestion.add(page)
    // A page that was loaded anew has forgotten what it asked for, and may ask again.
    const withdrawn = new AbortController()
    const stopHearing = onPageLeft(window, () => withdrawn.abort())
    try {
      return (await allowOnce(window, question, withdrawn.signal)) && isTrustedSender(from)
    } finally {
      stopHearing()
      pagesWithQuestion.delete(page)
    }
  }

  /** By name, as its own file has it: the page only says which teammate it is. */
  async function workerIn({ projectPath, slug }: Payload): Promise<Worker | undefined> {
    if (!hasText(projectPath) || !hasText(slug)) return undefined
    return findWorker(projectPath, slug).catch(() => undefined)
  }

  async function askToInstall(from: PageMessage, payload: Payload): Promise<boolean> {
    const tool = typeof payload.tool === 'string' ? payload.tool.trim().slice(0, LONGEST_TOOL) : ''
    if (!tool) return false
    return ask(from, {
      message: `Allow installing ${tool}?`,
      detail: `Nuvro will run the built-in ${tool} installer on this computer. It downloads and runs the vendor's install script.`,
    })
  }

  return {
    /** Whether the person allows this message; null for a channel that needs no answer of theirs. */
    authorize(channel: string, from: PageMessage, given: unknown): Promise<boolean> | null {
      const payload = (given ?? {}) as Payload
      if (channel === 'tarquen:install-bootstrap-tool') return askToInstall(from, payload)
      const taken = EXECUTION_CHANNELS[channel]?.(payload)
      if (!taken) return null
      return ask(from, { message: taken.question, detail: describeAct(taken) })
    },

    /** A one-use ticket for one privileged action, once the person has allowed it. */
    async requestTicket(from: PageMessage, given: unknown): Promise<ActionTicketResult> {
      const payload = (given ?? {}) as Payload
      const kind = cleanActionIntentKind(payload.kind)
      const scope = payload.scope ? cleanActionIntentKind(payload.scope) : undefined
      if (!kind || (scope !== undefined && !isAutonomyPolicyScope(scope))) {
        return { ok: false, error: 'invalid action intent' }
      }
      const about = { worker: await workerIn(payload), everyMinutes: numberOf(payload.everyMinutes) ?? 0 }
      const allowed = await ask(
        from,
        scope ? autonomyQuestion(scope, about) : spokenActionQuestion(kind, textOf(payload.heard)),
      )
      return allowed ? issueActionIntentTicket({ kind, scope }) : { ok: false, error: 'Action canceled.' }
    },
  }
}
