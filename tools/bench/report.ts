/**
 * Runs the measurements of the areas named on the command line, or of all, and prints the medians. To add a
 * measurement, put a file into its area's folder here that exports `measure`.
 */
import { within } from '../../src/lib/base/async/within'
import { MINUTE_MS } from '../../src/lib/base/durations'
import { messageOf } from '../../src/lib/base/errors'
import { descendantPids, readProcessTable } from '../../src/lib/base/process/processTable'
import { sendSignal } from '../../src/lib/base/process/sendSignal'
import { median } from '../../src/lib/base/statistics'
import { openDisplay } from '../../test/support/display'
import type { Measure, Measurement } from './measurement'

/** The longest measurement takes a few minutes on a busy machine. */
const LIMIT_MS = 10 * MINUTE_MS

const files = Object.entries(import.meta.glob<{ measure: Measure }>('./*/*.ts'))
const areaOf = (file: string) => file.split('/')[1]!
const known = [...new Set(files.map(([file]) => areaOf(file)))]
const wanted = process.argv.slice(2)

const unknown = wanted.find(area => !known.includes(area))
if (unknown) {
  console.error(`Nothing is measured of "${unknown}". There are: ${known.join(', ')}.`)
  process.exit(1)
}

const display = await openDisplay()
const before = await ownChildren()
console.log('Medians; the aim in brackets.\n')
for (const [file, load] of files) {
  if (wanted.length > 0 && !wanted.includes(areaOf(file))) continue
  try {
    const { measure } = await load()
    const lines = await within(LIMIT_MS, measure(display.env))
    if (!lines) throw new Error(`it took more than ${LIMIT_MS / MINUTE_MS} minutes`)
    for (const line of lines) print(line)
  } catch (error) {
    fail(file, messageOf(error))
    // Processes that are still running would affect the next measurement.
    for (const pid of await ownChildren()) if (!before.has(pid)) sendSignal(pid, 'SIGKILL')
  }
}
display.close()
process.exit()

async function ownChildren(): Promise<Set<number>> {
  const table = await readProcessTable()
  return table ? descendantPids(process.pid, table) : new Set()
}

function print({ name, unit, runs, bare, aim, unnoticed = 0 }: Measurement) {
  const value = median(runs)
  const beside = bare && median(bare.runs)
  if (value === null || beside === null) return fail(name, 'nothing was measured')
  const met = value <= Math.max(aim * (beside ?? 1), (beside ?? 0) + unnoticed)
  const comparison =
    beside === undefined
      ? `(${aim} ${unit})`
      : `${(value / beside).toFixed(2)} times ${bare?.name}'s ${format(beside)} ${unit} (${aim}${unnoticed ? `, or ${unnoticed} ${unit} more` : ''})`
  console.log(
    `${met ? '✓' : '✗'} ${name.padEnd(38)} ${format(value).padStart(7)} ${unit.padEnd(3)} ${comparison}`,
  )
}

function fail(what: string, why: string) {
  console.log(`✗ ${what}: ${why}`)
  process.exitCode = 1
}

function format(value: number): string {
  return value >= 100 ? value.toFixed(0) : value.toPrecision(2)
}
