/**
 * Takes the measurements of the areas named on the command line, or of all, and prints the medians. A new one is a
 * file in its area's folder here that exports `measure`.
 */
import { openDisplay } from '../../test/support/display'
import { type Measure, type Measurement, median } from './measurement'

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
console.log('Medians; the aim in brackets.\n')
for (const [file, load] of files) {
  if (wanted.length > 0 && !wanted.includes(areaOf(file))) continue
  const { measure } = await load()
  for (const line of await measure(display.env)) print(line)
}
display.close()

function print({ name, unit, runs, bare, aim }: Measurement) {
  const value = median(runs)
  const beside = bare && median(bare.runs)
  const met = value <= aim * (beside ?? 1)
  const comparison = beside
    ? `${(value / beside).toFixed(2)} times ${bare.name}'s ${format(beside)} ${unit} (${aim})`
    : `(${aim} ${unit})`
  console.log(
    `${met ? '✓' : '✗'} ${name.padEnd(38)} ${format(value).padStart(7)} ${unit.padEnd(3)} ${comparison}`,
  )
}

function format(value: number): string {
  return value >= 100 ? value.toFixed(0) : value.toPrecision(2)
}
