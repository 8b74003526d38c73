/** Opens a chat's thread in Codex, and reads what Codex can do there. */
import { trimmedTextOf } from '../../base/json/fields'
import type { CodexProcess } from './codexProcesses'
import { interrupt } from './codexStops'
import type { CodexTurns } from './codexTurns'
import { type CodexThread, NEW_THREAD } from './protocol'

/** The process that served the chat before still has helpers at work. Then the chat goes on with a copy of the thread. */
const HELD_ELSEWHERE = /active writer/i

interface ThreadAnswer {
  thread?: CodexThread
  threadId?: string
  thread_id?: string
  model?: string
  cwd?: string
}

interface SkillList {
  data?: { skills?: { name?: unknown; enabled?: boolean }[] }[]
}

export interface OpenThread {
  id: string
  /** It knows nothing of the chat. */
  isNew?: boolean
  /** What it already held when this process opened it. */
  turns?: CodexThread['turns']
  /** As Codex chose them. Unknown where the thread was open already. */
  model?: string
  cwd?: string
}

/** `resume` is the thread that the window goes on with; without one the chat begins anew. */
export async function openCodexThread(
  process: CodexProcess,
  resume: string | null,
  { changeThread }: Pick<CodexTurns, 'changeThread'>,
): Promise<OpenThread> {
  if (resume && resume === process.codexThreadId) return { id: resume }
  // The old thread's goal must not go on unseen.
  interrupt(process)
  // A resumed thread may take up its goal before the answer has come.
  changeThread(process, resume ?? undefined)
  const { rpc, settings } = process
  const { cwd, model } = settings
  const resumed =
    resume &&
    (await rpc
      .request<ThreadAnswer>('thread/resume', { threadId: resume, cwd, persistExtendedHistory: false, model })
      .catch((error: Error) => {
        if (!HELD_ELSEWHERE.test(error.message)) throw error
        return rpc.request<ThreadAnswer>('thread/fork', { threadId: resume, cwd, model })
      })
      // Codex may have forgotten the thread. The chat goes on with a new one.
      .catch(() => null))
  const answer = resumed || (await rpc.request<ThreadAnswer>('thread/start', { cwd, ...NEW_THREAD, model }))
  const id = threadIdOf(answer)
  if (!id) throw new Error('codex did not return a thread id')
  if (id !== resume) changeThread(process, id)
  return { id, isNew: !resumed, turns: answer.thread?.turns, model: answer.model, cwd: answer.cwd }
}

export const threadIdOf = ({ thread, threadId, thread_id }: ThreadAnswer): string | undefined =>
  thread?.id ?? threadId ?? thread_id

/** The names of the skills in the process's folder. Asked for again as long as Codex doesn't tell. */
export async function codexSkills(process: CodexProcess): Promise<string[]> {
  const { rpc, settings } = process
  const folder = { cwds: [settings.cwd], forceReload: false }
  process.skills ??= await rpc
    .request<SkillList>('skills/list', folder)
    .then(extractCodexSkillNames, () => undefined)
  return process.skills ?? []
}

function extractCodexSkillNames({ data = [] }: SkillList): string[] {
  const names = data
    .flatMap(({ skills }) => skills ?? [])
    .filter(({ enabled }) => enabled !== false)
    .map(({ name }) => trimmedTextOf(name))
  return [...new Set(names.filter(Boolean))].sort()
}
