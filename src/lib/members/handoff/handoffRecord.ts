/** One file for each handoff. The receiver's run reads the ask from it, the asker how it went. None is ever removed. */
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { isRecord } from '../../base/json/json'
import { writeJsonAtomic } from '../../projects/ownFiles'
import { readProjectJson } from '../../projects/projectJson'

export interface HandoffRecord {
  id: string
  from: string
  to: string
  ask: string
  status: 'starting' | 'running' | 'done' | 'nothing' | 'waiting' | 'stopped' | 'failed'
  created_at: string
  /** The chat that hasn't heard yet how it ended. */
  asked_in?: string
  pid?: number | null
  run_id?: string
  engine?: HandoffEngine | null
  /** The model of the first run, when a second one took over. */
  fell_back_from?: string
  model?: string
  /** For the person. */
  text?: string
  /** What the receiver's engine said last. */
  answer?: string
  exit_code?: number | null
  signal?: string | null
  /** For whoever looks into it, never shown. */
  failure_reason?: string | null
  finished_at?: string
  /** Only when there was no script to start. */
  result?: string
}

export interface HandoffEngine {
  agent: string
  model: string | null
}

export const HANDOFFS_FOLDER = '.nuvro/state/member-handoffs'

export const handoffPath = (root: string, id: string): string => join(root, HANDOFFS_FOLDER, `${id}.json`)

/** In milliseconds. */
export const madeAt = (id: string): number => Number.parseInt(id.split('_')[1] ?? '', 36)

export const newHandoffRecord = (from: string, to: string, ask: string): HandoffRecord => ({
  id: `ho_${Date.now().toString(36)}_${randomBytes(3).toString('hex')}`,
  from,
  to,
  ask,
  status: 'starting',
  created_at: new Date().toISOString(),
})

export async function readRecord(root: string, id: string): Promise<HandoffRecord | null> {
  const record = /^ho_\w+$/.test(id) && (await readProjectJson(root, handoffPath(root, id)))
  return isRecord(record) ? (record as unknown as HandoffRecord) : null
}

/** Changes the record and its file. */
export function saveRecord(root: string, record: HandoffRecord, news: Partial<HandoffRecord> = {}) {
  return writeJsonAtomic(handoffPath(root, record.id), Object.assign(record, news))
}
