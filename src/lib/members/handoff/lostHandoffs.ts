/** A handoff ends with the application. Its asker is told when the application next has the project open. */
import { join, resolve } from 'node:path'
import { sleep } from '../../base/async/sleep'
import { isRecent, WEEK_MS } from '../../base/durations'
import { isPidAlive } from '../../base/process/processIdentity'
import { readdir } from '../../projects/ownFiles'
import { LOST_WITH_THE_APP } from '../runChat/runCard'
import { type Asker, askerIn } from './asker'
import { HANDOFFS_FOLDER, type HandoffRecord, madeAt, readRecord, saveRecord } from './handoffRecord'
import { isFinished, resultPost } from './handoffResult'

/** A run that lost its application takes a moment to write down where it is. */
const WINDING_UP_MS = 30_000

export interface LostHandoffsNeeds {
  postResult: (asker: Asker, text: string) => Promise<unknown>
  /** When this application was started: whatever is older is nobody's. */
  startedAt?: number
}

export function createLostHandoffs({ postResult, startedAt = performance.timeOrigin }: LostHandoffsNeeds) {
  const looked = new Set<string>()

  /** Once for each project. What can't be told now is told at the next start. */
  return async function tellOfLostHandoffs(project: string): Promise<void> {
    const root = resolve(project)
    if (looked.has(root)) return
    looked.add(root)
    const names = await readdir(join(root, HANDOFFS_FOLDER)).catch(() => [])
    const ids = names.map(name => name.replace(/\.json$/, ''))
    for (const id of ids.filter(id => madeAt(id) < startedAt && isRecent(madeAt(id), WEEK_MS))) {
      const record = await readRecord(root, id)
      if (!record?.asked_in) continue
      if (isPidAlive(record.pid)) await sleep(WINDING_UP_MS)
      // A run still alive isn't lost.
      if (!isPidAlive(record.pid)) await tell(root, record, record.asked_in)
    }
  }

  async function tell(root: string, record: HandoffRecord, threadId: string): Promise<void> {
    if (isOpen(record)) await endLost(root, record)
    const { to, status, text = '', answer = '' } = record
    await postResult(
      askerIn(root, threadId),
      resultPost(to, { ok: isFinished(status), fields: { text, answer } }),
    )
    await saveRecord(root, record, { asked_in: undefined })
  }
}

export const isOpen = ({ status }: HandoffRecord): boolean => status === 'starting' || status === 'running'

export const endLost = (root: string, record: HandoffRecord): Promise<void> =>
  saveRecord(root, record, {
    status: 'stopped',
    text: LOST_WITH_THE_APP,
    finished_at: new Date().toISOString(),
  })
