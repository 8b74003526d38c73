/** Talks with teammates, one at a time in each window. Only a whole reply is saved, together with its question. */
import { randomUUID } from 'node:crypto'
import * as z from 'zod/mini'
import type { Outcome, Thread, WorldTalkEvent } from '../../../types'
import { refuse } from '../../base/answers'
import { demand } from '../../base/errors'
import type { RunProcessCapture } from '../../base/process/runProcessCapture'
import type { Page, PageMessage } from '../../security/pages'
import type { ThreadStore } from '../../threads/threadStore'
import { readWorldTalkProfile } from '../readers/roster'
import type { WorldGuard } from '../scope'
import { startWorldClaude } from './claudeReply'
import { createSubscriptionProbe, worldTalkEnvironment } from './subscription'
import { createWorldTalkScope } from './talkScope'

export const TALK_FAILED = 'Could not start this conversation.'
const TITLE = 'World'

const TalkStart = z.object({
  requestId: z.string().check(z.regex(/^[\w-]{1,100}$/)),
  conversationId: z.string().check(z.regex(/^world_[\da-f]{32}$/)),
  message: z.string().check(z.maxLength(4000), z.trim(), z.minLength(1)),
  projectId: z.catch(z.string(), ''),
  member: z.optional(z.unknown()),
})

type Said = Omit<WorldTalkEvent, 'requestId'>
type Talk = z.infer<typeof TalkStart> & {
  from: PageMessage
  signal: AbortSignal
  scope: ReturnType<typeof createWorldTalkScope<Said>>
}

export interface WorldTalksNeeds {
  guard: WorldGuard
  threads: Pick<ThreadStore, 'readThreadAsync' | 'updateThreadFile'>
  /** Throws when another window edits the chat. */
  assertEditor(pageId: number, threadId: string): void
  findClaude(): Promise<string | null | undefined>
  claudeAccountEnv(): NodeJS.ProcessEnv
  runProcessCapture: RunProcessCapture
  personName: string
  send(page: Page, event: WorldTalkEvent): void
}

export function createWorldTalks(needs: WorldTalksNeeds) {
  const { guard, threads, personName } = needs
  /** By page id. */
  const worldTalkRuns = new Map<number, { requestId: string; run: AbortController }>()
  const worldClaudeSubscription = createSubscriptionProbe(needs.runProcessCapture)
  const readProfile = guard.createWorldRosterHandler(readWorldTalkProfile, 'This teammate is unavailable.')

  async function start(payload: unknown, from: PageMessage): Promise<Outcome> {
    const { data: asked } = TalkStart.safeParse(payload)
    if (!asked) return refuse(TALK_FAILED)
    const worldScope = await guard.captureWorldScope(from, asked.projectId)
    if (!worldScope) return refuse('Select the current local project and try again.')
    const page = from.sender
    if (worldTalkRuns.has(page.id)) return refuse('Wait for the current reply.')

    const { requestId } = asked
    const run = new AbortController()
    worldTalkRuns.set(page.id, { requestId, run })
    const scope = createWorldTalkScope<Said>({
      run,
      current: async () => !page.isDestroyed() && guard.worldScopeCurrent(from, worldScope),
      send: said => needs.send(page, { ...said, requestId }),
    })
    void converse({ ...asked, from, scope, signal: run.signal })
      .catch(() => failure(TALK_FAILED))
      .then(lastWord => {
        worldTalkRuns.delete(page.id)
        scope.emit(lastWord)
      })
    return { ok: true }
  }

  /**
   * Returns the last event. Like all others, it is dropped if the talk was cancelled or the window has left the
   * project.
   */
  async function converse(talk: Talk): Promise<Said> {
    const { projectId, conversationId, message, from, scope, signal } = talk
    const assertCurrent = async () => demand(await scope.ready(), 'The talk has been left.')
    const profile = await readProfile({ projectId, selection: talk.member }, from)
    if (!profile.ok) return failure(profile.error)
    const env = worldTalkEnvironment(needs.claudeAccountEnv())
    const binary = await needs.findClaude()
    const auth = binary && (await worldClaudeSubscription(env, binary))
    if (!binary || !auth) return failure('Sign in to Claude with your subscription, then try again.')

    const { member, memberText, nowText } = profile
    const isOwn = (thread: Thread | null) =>
      !thread ||
      (thread.nuvroContext?.teamMember === member.slug &&
        thread.projectId === projectId &&
        thread.title === TITLE)
    const saved = await threads.readThreadAsync(projectId, conversationId, { strict: true })
    if (!isOwn(saved)) return failure('This conversation belongs to another teammate.')
    await assertCurrent()
    const history = saved?.messages ?? []
    const reply = await startWorldClaude({
      binary,
      env,
      member,
      memberText,
      nowText,
      personName,
      history,
      message,
      signal,
      emit: scope.emit,
    })
    if (!reply.ok) return failure(reply.error)

    const written = await threads.updateThreadFile(projectId, conversationId, async stored => {
      await assertCurrent()
      needs.assertEditor(from.sender.id, conversationId)
      demand(isOwn(stored), 'The conversation has changed hands.')
      return withExchange(stored ?? newConversation(talk, member.slug), message, reply.text)
    })
    if (!written) return failure('Reply received, but the conversation could not be saved.')
    return {
      type: 'done',
      firstTextMs: reply.firstTextMs,
      auth,
      envKeys: Object.keys(env).sort(),
      conversationId,
    }
  }

  return {
    start,

    cancel(pageId: number, requestId: unknown): boolean {
      const talk = worldTalkRuns.get(pageId)
      if (!talk || talk.requestId !== requestId) return false
      talk.run.abort()
      return true
    },

    windowClosed: (pageId: number): void => worldTalkRuns.get(pageId)?.run.abort(),
  }
}

const failure = (error: string): Said => ({ type: 'error', error })

const newConversation = ({ conversationId, projectId }: Talk, teamMember: string): Thread => ({
  id: conversationId,
  title: TITLE,
  projectId,
  createdAt: Date.now(),
  updatedAt: Date.now(),
  backend: 'claude-acp',
  nuvroContext: { teamMember },
  messages: [],
})

const withExchange = (thread: Thread, line: string, reply: string): Thread => ({
  ...thread,
  updatedAt: Date.now(),
  messages: [
    ...thread.messages,
    { id: randomUUID(), role: 'user', text: line, createdAt: Date.now() },
    { id: randomUUID(), role: 'assistant', text: reply, createdAt: Date.now() },
  ],
})
