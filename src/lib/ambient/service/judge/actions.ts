/** What is done on the judge's word alone. Each act gets a line on the card, and one with media can be undone there. */
import { randomUUID } from 'node:crypto'
import type { AmbientAutoAction, Result } from '../../../../types'
import { refuse } from '../../../base/answers'
import type { Fields } from '../../../base/json/fields'
import { lineStart } from '../../../base/text/plainText'
import { briefly } from '../failures'
import type { JobsLane } from '../jobsLane'
import { chromeCtl } from '../music/chromeTabs'
import { CANCELLED, type Music } from '../music/music'
import { type Decision, isListening, type LaneContext } from '../session'
import { type AppIntent, type MediaIntent, parseAppIntent, parseMediaIntent } from './intents'
import { switchTab } from './switchTab'

const JUDGE_ACTION_DEDUPE_MS = 8000

/** What the log of judgments says about an action. */
export interface Acted {
  action: string
  outcome?: string
}

interface Undo {
  action: 'pause' | 'resume'
  target: string
}

/** Without a label, the card shows nothing. */
interface Done {
  outcome: string
  label?: string
  undo?: Undo
}

export interface ActionsNeeds {
  music: Music
  jobs: JobsLane
  record(entry: Fields): void
}

export type JudgedActions = ReturnType<typeof createJudgedActions>

export function createJudgedActions(context: LaneContext, { music, jobs, record }: ActionsNeeds) {
  const { session, needs, day, children, lasting, now, isoNow, emit, register } = context
  const shown: AmbientAutoAction[] = []
  const undos = new Map<string, Undo>()
  const actedAt = new Map<string, number>()

  /** A repeated request acts once; in other words, it acts again. */
  function isDuplicate(intent: object, heard: string): boolean {
    const words = heard
      .toLowerCase()
      .replace(/[^\p{L}\p{N}\s]/gu, '')
      .replace(/\s+/g, ' ')
    const key = `${JSON.stringify(intent).toLowerCase()} ${words.trim().slice(-80)}`
    if (now() - (actedAt.get(key) ?? -Infinity) < JUDGE_ACTION_DEDUPE_MS) return true
    actedAt.set(key, now())
    return false
  }

  async function runMedia(intent: MediaIntent | null, heard: string): Promise<Done> {
    if (!intent) return { outcome: 'no media verb', label: "couldn't tell play or pause" }
    if (isDuplicate(intent, heard)) return { outcome: 'duplicate' }
    music.markDone(intent)
    if (intent.action === 'pause') {
      const url = await music.pause()
      if (!url) return { outcome: 'nothing playing', label: 'nothing was playing on YouTube' }
      return { outcome: `paused ${url}`, label: 'paused YouTube', undo: { action: 'resume', target: url } }
    }
    if (intent.action === 'resume') {
      if (!(await music.resume()).startsWith('resumed'))
        return { outcome: 'no tab', label: 'no YouTube tab to resume' }
      const url = day.state.music.activeUrl
      return { outcome: `resumed ${url}`, label: 'resumed YouTube', undo: { action: 'pause', target: url } }
    }
    const outcome = await music.runMusicAction(intent)
    return { outcome, label: outcome.slice(0, 120), undo: { action: 'pause', target: music.ownTab() } }
  }

  async function runApp(intent: AppIntent | null, heard: string): Promise<Done> {
    if (!intent) return { outcome: 'no target', label: "couldn't tell which app or tab" }
    const { type, target } = intent
    if (type === 'unsupported') return { outcome: 'unsupported', label: "can't close apps yet" }
    if (isDuplicate(intent, heard)) return { outcome: 'duplicate' }
    if (type === 'app') {
      await children.runCapture(needs.machine.program('open'), ['-a', target], { timeoutMs: 10_000 })
      return { outcome: `opened ${target}`, label: `opened ${target}` }
    }
    const answer = await switchTab(context, target)
    if (!answer || answer === 'missing') return { outcome: 'missing', label: `no tab matching "${target}"` }
    const title = answer.replace(/^(chrome|safari):/, '').trim()
    return { outcome: `switched ${answer.slice(0, 120)}`, label: `switched to "${title.slice(0, 60)}"` }
  }

  function queueJob(decision: Decision): Done {
    const { line, previous_lines } = decision
    const notes = `Heard in Ambient mode: ${[...previous_lines, line].join(' / ')}`.slice(0, 1000)
    const [job] = jobs.queueDeepJobs([{ title: line.slice(0, 200), notes }], decision)
    if (!job) return { outcome: 'duplicate' }
    return job.status === 'needs_user'
      ? { outcome: 'flagged', label: 'flagged a job for your review' }
      : { outcome: 'queued', label: 'queued a job' }
  }

  /** Puts the action on the card, and returns its outcome. */
  function show(kind: AmbientAutoAction['kind'], { outcome, label, undo }: Done, decision: Decision): string {
    if (!isListening(session)) return CANCELLED
    if (!label) return outcome
    const { line, previous_lines, p: probability = null, heardAt } = decision
    const [id, outcomeId] = [`auto-${++lasting.autoActionCount}`, randomUUID()]
    const facts = { at: isoNow(), label: label.slice(0, 140), probability, previous_lines }
    const heard = lineStart(line, 140)
    if (undo) undos.set(id, undo)
    shown.push({ ...facts, id, outcomeId, kind, heard, undoable: undo !== undefined, undone: false })
    register({ ...facts, id: outcomeId, kind: 'auto-action', line, heardAt })
    emit()
    return outcome
  }

  return {
    list: () => shown.map(action => ({ ...action })),

    async media(decision: Decision): Promise<Acted> {
      const intent = parseMediaIntent(decision.line)
      const outcome = show('media', await runMedia(intent, decision.line), decision)
      return { action: `media_${intent?.action ?? 'unclear'}`, outcome }
    },

    async app(decision: Decision): Promise<Acted> {
      const intent = parseAppIntent(decision.line)
      const outcome = show('app', await runApp(intent, decision.line), decision)
      return { action: `app_${intent?.type ?? 'unclear'}`, outcome }
    },

    job: (decision: Decision): Acted => ({
      action: 'job',
      outcome: show('job', queueJob(decision), decision),
    }),

    async undo(id: string): Promise<Result<{ id?: string }>> {
      const [action, undo] = [shown.find(action => action.id === id), undos.get(id)]
      if (!action || !undo) return refuse('nothing to undo')
      if (!isListening(session)) return refuse('ambient mode is not running')
      // Deleted first, so that a double click undoes once.
      undos.delete(id)
      try {
        await chromeCtl(context, undo.action, undo.target)
      } catch (error) {
        undos.set(id, undo)
        return refuse(briefly(error))
      }
      Object.assign(action, { label: `${action.label} (undone)`, undone: true, undoable: false })
      music.markPaused(undo.action === 'pause')
      record({ action: `undo_${undo.action}`, line: action.heard, auto_action: id })
      emit()
      return { ok: true, id }
    },
  }
}
