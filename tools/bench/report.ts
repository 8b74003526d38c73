/** Takes every measurement and prints the medians. A new one is a file of its own and a name in the list. */
import { openDisplay } from '../../test/support/display'
import { answers } from './answers'
import { bridge } from './bridge'
import { firstPaint } from './firstPaint'
import { mainProcess } from './mainProcess'
import { type Measurement, median } from './measurement'
import { reading } from './reading'
import { savedChats } from './savedChats'
import { streaming } from './streaming'

const measures = [firstPaint, bridge, mainProcess, streaming, reading, answers, savedChats]

const display = await openDisplay()
console.log('Medians; the aim in brackets.\n')
for (const measure of measures) for (const line of await measure(display.env)) print(line)
display.close()

function print({ name, unit, runs, bareBrowser, aim }: Measurement) {
  const value = median(runs)
  const beside = bareBrowser && median(bareBrowser)
  const met = value <= aim * (beside ?? 1)
  const comparison = beside
    ? `${(value / beside).toFixed(2)} times the bare browser's ${format(beside)} ${unit} (${aim})`
    : `(${aim} ${unit})`
  console.log(
    `${met ? '✓' : '✗'} ${name.padEnd(38)} ${format(value).padStart(7)} ${unit.padEnd(3)} ${comparison}`,
  )
}

function format(value: number): string {
  return value >= 100 ? value.toFixed(0) : value.toPrecision(2)
}
