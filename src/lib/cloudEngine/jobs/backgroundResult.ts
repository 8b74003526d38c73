/** Video notes take longer than the backend waits. They go on after their turn and land in its chat as a message of their own. */
import { randomBytes } from 'node:crypto'
import type { ChatEventEnvelope, Message } from '../../../types'
import { upsertMessageIntoThread } from '../../threads/mergeMessages'
import type { ThreadStore } from '../../threads/threadStore'
import { threadSummaryForEvent } from '../../threads/threadSummaryForEvent'

const LONGEST_NOTES = 12_000

/** How the notes tool says that it won't save what it found. */
const TOO_THIN = /\bthin\b/i

export interface ShellRun {
  stdout?: string
  stderr?: string
  exitCode?: number | null
  outcome?: string
}

export interface BackgroundResultNeeds {
  /** The saved project whose folder this is. */
  projectForMemberRoot: (folder: string) => Promise<{ id: string } | null | undefined>
  updateThreadFile: ThreadStore['updateThreadFile']
  wasDeleted: ThreadStore['wasDeleted']
  broadcastChatEvent: (event: ChatEventEnvelope) => unknown
  now?: () => number
}

/** For the log: notes that were declined are no failure. */
export const nuvro2BackgroundOutcome = ({ outcome, stderr = '' }: ShellRun): string | null =>
  outcome === 'error' && TOO_THIN.test(stderr) ? 'declined' : (outcome ?? null)

export function nuvro2BackgroundResultText(run: ShellRun, { wantedSave = false } = {}): string {
  if (run.outcome === 'timeout') return 'The video notes did not finish within ten minutes.'
  const notes = run.stdout?.trim()
  if (!notes) return `The video notes did not come back. ${lastLines(run, 2).slice(0, 300) || 'no output'}`
  const paragraphs = ['Here are the video notes you asked for.', notes.slice(0, LONGEST_NOTES)]
  return [...paragraphs, ...(wantedSave ? [aboutSaving(run)] : [])].join('\n\n')
}

export function createBackgroundResults(needs: BackgroundResultNeeds) {
  const { projectForMemberRoot, updateThreadFile, wasDeleted, broadcastChatEvent, now = Date.now } = needs

  /** False when there is no chat to write to. */
  return async function postNuvro2BackgroundResult(result: {
    workDir: string
    threadId: string
    text: string
    requestId: string
  }): Promise<boolean> {
    const { workDir, threadId, text, requestId } = result
    const projectId = (await projectForMemberRoot(workDir))?.id
    if (!projectId || !threadId) return false
    const nowMs = now()
    const message: Message = {
      id: `bg_result_${nowMs}_${randomBytes(3).toString('hex')}`,
      role: 'assistant',
      createdAt: nowMs,
      text,
      meta: { kind: 'background_result', requestId },
    }
    const written = await updateThreadFile(projectId, threadId, stored =>
      !stored && wasDeleted({ projectId, id: threadId, createdAt: 0 })
        ? null
        : upsertMessageIntoThread(stored, { projectId, threadId, message, nowMs }),
    )
    if (!written) return false
    const thread = threadSummaryForEvent(written)
    broadcastChatEvent({ type: 'thread-message', threadId, projectId, message, thread })
    return true
  }
}

function aboutSaving(run: ShellRun): string {
  if (run.exitCode === 0) return 'Saved to your project notes.'
  if (TOO_THIN.test(run.stderr ?? ''))
    return 'Not saved: the notes tool judged them too thin to keep (no numbers or named mechanisms).'
  return `Not saved: ${lastLines(run, 1).slice(0, 200) || 'the save step failed'}`
}

const lastLines = ({ stderr = '' }: ShellRun, count: number): string =>
  stderr
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
    .slice(-count)
    .join(' ')
