/**
 * The files that the two audit tools have left on the disk. They aren't ours, so any field may be missing; nothing here
 * throws.
 */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { readJsonStrict } from '../../base/files/strictJson'
import { type Fields, finiteNumber, listOf, recordOf, textOf } from '../../base/json/fields'
import { textForm } from '../screen/rawValues'

const HISTORY_FILE = 'history.json'
const IMPROVEMENTS_FILE = 'improvements.json'

/** The newest audit of one domain. */
export interface AeoTarget {
  target: string
  url: string
  brand: string
  score: number
  max: number
  llmsTxt: boolean
  signals: { label: string; ok: boolean; points: number; max: number; evidence: string }[]
  history: { at: string; score: number }[]
  /** The scores of the live page and of its draft, if both were measured. */
  lift?: { before: number; after: number }
}

export interface SecurityFinding {
  name: string
  detail: string
}

export interface SecurityPacket {
  /** Nothing blocks a release. */
  isGreen: boolean
  total: number
  passed: number
  blockers: SecurityFinding[]
  warnings: SecurityFinding[]
}

export async function loadAeoSnapshot(folder: string): Promise<AeoTarget[]> {
  const rowsOf = async (name: string) => listOf(await readJson(join(folder, name))).map(recordOf)
  const [history, improvements] = await Promise.all([rowsOf(HISTORY_FILE), rowsOf(IMPROVEMENTS_FILE)])
  const newest = new Map<string, Fields>()
  for (const name of await jsonFilesByAge(folder)) {
    if (name === HISTORY_FILE || name === IMPROVEMENTS_FILE) continue
    const audit = recordOf(await readJson(join(folder, name)))
    if (textOf(audit.target)) newest.set(textOf(audit.target), audit)
  }
  return [...newest].map(([target, audit]) => {
    const improvement = improvements.findLast(row => row.target === target)
    const [before, after] = [finiteNumber(improvement?.before), finiteNumber(improvement?.after)]
    return {
      target,
      url: textOf(audit.url) || `https://${target}`,
      brand: textOf(audit.brand) || target,
      score: count(audit.score),
      max: count(audit.max) || 100,
      llmsTxt: Boolean(audit.llmsTxt),
      signals: listOf(audit.signals)
        .map(recordOf)
        .map(({ label, ok, points, max, evidence }) => ({
          label: textForm(label),
          ok: Boolean(ok),
          points: count(points),
          max: count(max),
          evidence: textForm(evidence),
        })),
      history: history
        .filter(row => row.target === target)
        .map(({ at, score }) => ({ at: textForm(at), score: count(score) })),
      ...(before !== null && after !== null && { lift: { before, after } }),
    }
  })
}

/** The newest packet. Null if there is none, or if it has no checks. */
export async function loadSecuritySnapshot(runsFolder: string): Promise<SecurityPacket | null> {
  const name = (await jsonFilesByAge(runsFolder)).findLast(name => name.startsWith('security-readiness-'))
  const packet = recordOf(name && (await readJson(join(runsFolder, name))))
  const checks = listOf(packet.checks).map(recordOf)
  if (checks.length === 0) return null
  const summary = recordOf(packet.summary)
  const blockers = checks.filter(({ ok }) => !ok).map(findingOf)
  return {
    // The packet's own verdict also counts: a readable packet alone says nothing about the code.
    isGreen: packet.ok !== false && blockers.length === 0,
    total: count(summary.checks ?? checks.length),
    passed: count(summary.passed ?? checks.length - blockers.length),
    blockers,
    warnings: listOf(packet.warnings).map(recordOf).map(findingOf),
  }
}

const findingOf = ({ name, detail }: Fields): SecurityFinding => ({
  name: textForm(name),
  detail: textForm(detail),
})

const count = (value: unknown): number => finiteNumber(value) ?? 0

/** The names end in the time of creation. */
const jsonFilesByAge = async (folder: string): Promise<string[]> =>
  (await readdir(folder).catch(() => [])).filter(name => name.endsWith('.json')).sort()

async function readJson(file: string): Promise<unknown> {
  const read = await readJsonStrict(file)
  return read.ok ? read.json : null
}
