/** The sweep script's output, and the rows that are saved from it. */
import { type Fields, listOf, numberOf, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { sortedBy } from '../../base/lists'

export const SCRIPT_EXTENSION = /\.[cm]?[jt]s$/
const LONGEST_TAIL = 300

export interface GateResult {
  /** Relative to the checkout. */
  file: string
  /** Anything but "ok" means failed. */
  status: string
  tail: string
}

export interface SweepReceipt {
  total: number | null
  ok: number | null
  results: GateResult[]
}

interface Stamp {
  ts: number
  at: string
  /** The commit of main. */
  head: string
}

export interface SweepRow extends Stamp, Omit<SweepReceipt, 'results'> {
  kind: 'gate_sweep'
  files: string[]
  notOk: GateResult[]
}

export interface CheckRow extends Stamp {
  kind: 'gate_check'
  results: GateResult[]
}

/** The last receipt in the script's output. Everything else is ignored. */
export function parseSweep(output: string): SweepReceipt | null {
  for (const line of output.split('\n').reverse()) {
    if (!line.trimStart().startsWith('{')) continue
    const { kind, results, total, ok } = recordOf(jsonOf(line))
    if (kind === 'gate_sweep' && Array.isArray(results))
      return { total: numberOf(total), ok: numberOf(ok), results: resultsOf(results) }
  }
  return null
}

export const sweepRow = ({ total, ok, results }: SweepReceipt, head: string, ts: number): SweepRow => ({
  kind: 'gate_sweep',
  ...stampOf(head, ts),
  total,
  ok,
  files: results.map(({ file }) => file),
  notOk: results.filter(({ status }) => status !== 'ok'),
})

/** A test that the script no longer runs is reported as missing, never as passed. */
export const checkRow = (
  wanted: string[],
  { results }: SweepReceipt,
  head: string,
  ts: number,
): CheckRow => ({
  kind: 'gate_check',
  ...stampOf(head, ts),
  results: wanted.map(
    file => results.find(result => result.file === file) ?? { file, status: 'missing', tail: '' },
  ),
})

/** From the lines of `gates.jsonl`, oldest first. */
export const sweepRowsOf = (lines: Fields[]): SweepRow[] =>
  rowsOf('gate_sweep', lines, ({ total, ok, files, notOk }) => ({
    total: numberOf(total),
    ok: numberOf(ok),
    files: listOf(files).map(textOf),
    notOk: resultsOf(notOk),
  }))

/** From the lines of `gate-checks.jsonl`, oldest first. */
export const checkRowsOf = (lines: Fields[]): CheckRow[] =>
  rowsOf('gate_check', lines, ({ results }) => ({ results: resultsOf(results) }))

function rowsOf<Kind extends string, Own>(kind: Kind, lines: Fields[], ownOf: (line: Fields) => Own) {
  const rows = lines
    .filter(line => line.kind === kind && typeof line.ts === 'number')
    .map(line => ({
      kind,
      ts: Number(line.ts),
      at: textOf(line.at),
      head: textOf(line.head),
      ...ownOf(line),
    }))
  return sortedBy(rows, ({ ts }) => ts)
}

const stampOf = (head: string, ts: number): Stamp => ({ ts, at: new Date(ts).toISOString(), head })

const resultsOf = (results: unknown): GateResult[] =>
  listOf(results)
    .map(recordOf)
    .map(({ file, status, tail }) => ({
      file: textOf(file),
      status: textOf(status),
      tail: String(tail ?? '').slice(0, LONGEST_TAIL),
    }))
