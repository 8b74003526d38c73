/** Opens a chat's thread in Codex, and reads what Codex can do there. */
import { trimmedTextOf } from '../../base/json/fields'
import type { CodexProcess } from './codexProcesses'
import { NEW_THREAD } from './protocol'

interface ThreadAnswer {
  thread?: { id?: string }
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
  /** As Codex chose them. Unknown where the thread was open already. */
  model?: string
  cwd?: string
}

/** `resume` is the thread that the window goes on with; without one the chat begins anew. */
export async function openCodexThread(process: CodexProcess, resume: string | null): Promise<OpenThread> {
  if (resume && resume === process.codexThreadId) return { id: resume }
  process.codexThreadId = undefined
  const { rpc, settings } = process
  const { cwd, model } = settings
  const resumed =
    resume &&
    (await rpc
      .request<ThreadAnswer>('thread/resume', { threadId: resume, cwd, persistExtendedHistory: false, model })
      // Codex may have forgotten the thread. The chat goes on with a new one.
      .catch(() => null))
  const answer = resumed || (await rpc.request<ThreadAnswer>('thread/start', { cwd, ...NEW_THREAD, model }))
  const id = threadIdOf(answer)
  if (!id) throw new Error('codex did not return a thread id')
  process.codexThreadId = id
  return { id, model: answer.model, cwd: answer.cwd }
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
