/** One line for each execute tick in the member's daily log, which so moves whether or not an engine writes to it. */
import { dirname, join } from 'node:path'
import { codeOf } from '../../base/errors'
import { memberFolder } from '../../members/memberFiles'
import { appendFile, mkdir } from '../../projects/ownFiles'
import { compact } from '../shortText'
import { type OperatePayload, relativeRepoPath } from './payload'

/** Answers the log's path; null when nothing was written. */
export async function appendMemberTickLog(root: string, payload: OperatePayload): Promise<string | null> {
  const { member, mode, status, agent, finished_at } = payload
  if (mode !== 'execute') return null
  const [day, time] = [finished_at.slice(0, 10), finished_at.slice(11, 16)]
  const engine = agent ? ` (${[agent.engine, agent.model].filter(Boolean).join(':')})` : ''
  const parts = [
    `- ${time} operate ${status}${engine}`,
    compact(payload.active_goal?.title || payload.next_step, 110),
    `receipt: ${relativeRepoPath(root, payload.receipt_path)}`,
    payload.git_drift_line,
  ]
  const line = `${parts.filter(Boolean).join(' - ')}\n`
  const file = join(memberFolder(root, member), 'logs', `${day}.md`)
  try {
    // Not the member's folder: after an archiving meanwhile, a new one would keep the member from coming back.
    await mkdir(dirname(file)).catch(unlessThere)
    await appendFile(file, `# ${member} — ${day}\n\n${line}`, { flag: 'ax' }).catch(error => {
      unlessThere(error)
      return appendFile(file, line)
    })
    return file
  } catch {
    // The receipt says so, and holds all that the line would.
    return null
  }
}

function unlessThere(error: unknown): void {
  if (codeOf(error) !== 'EEXIST') throw error
}
