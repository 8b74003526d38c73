/** Looks an approval up at its claimed place: in a task's notes or in the review inbox. Doesn't check the author. */
import { messageOf } from '../../../base/errors'
import { type Fields, listOf, numberOf, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { isReviewInboxApprovalStatus } from '../../../tasks/review/inboxStatus'
import { readProjectReviewInboxItems } from '../../../tasks/review/reviewInbox'
import { LATEST_HUMAN_APPROVAL_REF_MAX_AGE_MS, SOURCE_TASK } from '../../batch'
import { LATEST_HUMAN_APPROVAL_REF } from '../../handoffs/laneHandoffs'
import { voidedBlocker, voidingNote } from '../../handoffs/standingApproval'
import { present } from '../../packet/wording'
import { notesOf } from '../../sourceTask'
import { readFixture } from '../frame/receiptFiles'
import type { StepRun } from '../frame/step'
import { loadTaskFromDb } from './taskStore'

/** The other fields record what was found. */
export interface ApprovalReference extends Fields {
  valid: boolean
  /** If valid, in a form that will still identify the same approval later. */
  ref: string | null
  type: 'task' | 'review-inbox' | 'manual' | 'unknown' | null
  blocker: string | null
}

type Finding = Fields & { blocker: string | null }

const TASK_SHOW_TIMEOUT_MS = 30_000

const APPROVING_FIELDS = [
  'recordedApprovalText',
  'recordedApproval',
  'decisionNeeded',
  'recommendation',
  'userFacingAsk',
  'approveEffect',
]

export async function validateApprovalReference(
  run: StepRun,
  ref: string | null,
  text: string,
  laneId: string,
): Promise<ApprovalReference> {
  const reference = (type: ApprovalReference['type'], found: Finding) => ({
    valid: !found.blocker,
    ref,
    type,
    ...found,
  })
  if (!ref) return reference(null, { blocker: 'approval reference is missing' })

  async function inTask(displayId: string, judge: (notes: Fields[]) => Finding) {
    const { task, error } = await loadTask(run, displayId)
    return reference('task', error ? { blocker: error } : judge(notesOf(recordOf(task))))
  }

  if (ref === LATEST_HUMAN_APPROVAL_REF)
    return inTask(SOURCE_TASK, notes => latestApproval(notes, text, laneId, run.now()))

  const [, task, version] = /^task:(TRQ-\d+):v(\d+)$/i.exec(ref) ?? []
  if (task) {
    const displayId = task.toUpperCase()
    return inTask(displayId, notes => {
      const note = notes.find(each => each.version === Number(version))
      if (!note) return { blocker: `approval reference ${ref} was not found in task messages` }
      if (!textOf(note.content).includes(text)) return { blocker: lacksText(ref) }
      return {
        displayId,
        version: note.version,
        actor: note.actor ?? null,
        approvedAt: approvalTime(note),
        blocker: voidedIn(notes, note, laneId),
      }
    })
  }

  const [, itemId] = /^review-inbox:([a-z\d-]+)$/i.exec(ref) ?? []
  if (itemId) {
    const item = (await loadReviewInbox(run)).find(({ id }) => id === itemId)
    return reference('review-inbox', inboxApproval(item, ref, text))
  }

  return /^manual-human-approval:/i.test(ref)
    ? reference('manual', {
        blocker: 'manual approval refs are not machine-verifiable; use task:TRQ-... or review-inbox:<id>',
      })
    : reference('unknown', { blocker: `unsupported approval reference ${ref}` })
}

/** Only the newest exact note counts. */
function latestApproval(notes: Fields[], text: string, laneId: string, now: number): Finding {
  const resolver = LATEST_HUMAN_APPROVAL_REF
  const searched = { displayId: SOURCE_TASK, resolvedFrom: resolver }
  const exactNote = `an exact Human approval note in ${SOURCE_TASK}`
  const note = findLatestHumanApprovalMessage(notes, text)
  if (!note) return { ...searched, blocker: `approval reference ${resolver} could not find ${exactNote}` }

  const found = { ...searched, version: note.version, actor: note.actor ?? null }
  const but = (flaw: string) => `approval reference ${resolver} found ${exactNote}, but it is ${flaw}`
  const approvedAt = approvalTime(note)
  if (approvedAt === null) return { ...found, blocker: but('missing a timestamp') }

  const ageMs = Math.max(0, now - approvedAt)
  const dated = { ...found, approvedAt, ageMs, maxAgeMs: LATEST_HUMAN_APPROVAL_REF_MAX_AGE_MS }
  if (ageMs > dated.maxAgeMs) return { ...dated, blocker: but('stale') }
  const blocker = voidedIn(notes, note, laneId)
  return {
    ...(!blocker && { ref: `task:${SOURCE_TASK}:v${note.version}` }),
    inputRef: resolver,
    ...dated,
    blocker,
  }
}

function voidedIn(notes: Fields[], approval: Fields, laneId: string): string | null {
  const note = voidingNote(notes, laneId, approval)
  return note ? voidedBlocker(note) : null
}

const findLatestHumanApprovalMessage = (notes: Fields[], text: string) =>
  notes
    .toSorted((one, other) => (numberOf(other.version) ?? 0) - (numberOf(one.version) ?? 0))
    .find(({ content }) => trimmedTextOf(content) === `Human approval: ${text}`)

/**
 * Unlike the status, which reads the projection, this accepts a date in words, and reads every number as milliseconds.
 */
function approvalTime(note: Fields): number | null {
  const written = note.created_at || note.createdAt || note.created
  const time = numberOf(written) ?? Date.parse(textOf(written))
  return time > 0 ? time : null
}

function inboxApproval(item: Fields | undefined, ref: string, text: string): Finding {
  if (!item) return { blocker: `approval reference ${ref} was not found in Review Inbox items` }
  const { id, status, statusInfo, path } = item
  if (!isReviewInboxApprovalStatus(textOf(status)))
    return {
      status,
      statusInfo,
      blocker: `approval reference ${ref} is not approved; status is ${status || 'unknown'}`,
    }
  const wording = present(...APPROVING_FIELDS.map(field => item[field])).join('\n')
  return wording.includes(text)
    ? { id, status, statusInfo, path, blocker: null }
    : { status, blocker: lacksText(ref) }
}

const lacksText = (ref: string) => `approval reference ${ref} does not contain the exact approval text`

async function loadTask(run: StepRun, displayId: string): Promise<{ task?: unknown; error?: string }> {
  const fixture = run.given.path('--fixture-task')
  if (fixture) return { task: await readFixture(fixture) }
  const task = await loadTaskFromDb(run.root, run.env, displayId)
  if (task) return { task }

  const shown = await run.command(['nuvro', 'task', 'show', displayId, '--json'], TASK_SHOW_TIMEOUT_MS)
  if (!shown.ok)
    return { error: `failed to read ${displayId}: ${shown.error || shown.stderr || shown.stdout}` }
  try {
    return { task: JSON.parse(shown.stdout) }
  } catch (error) {
    return { error: `failed to parse ${displayId}: ${messageOf(error)}` }
  }
}

async function loadReviewInbox({ root, given }: StepRun): Promise<Fields[]> {
  const fixture = given.path('--fixture-review-inbox')
  const listing = fixture ? await readFixture(fixture) : await readProjectReviewInboxItems(root, 'all')
  return listOf(recordOf(listing).items).map(recordOf)
}
