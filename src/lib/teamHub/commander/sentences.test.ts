import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { hearerOf } from './operating/hearer'
import { evaluateCommanderSupervisorBoundary } from './supervisor/boundary'

const [, withoutWaiting, whileWaiting, answers] = readFileSync(
  new URL('sentences.txt', import.meta.url),
  'utf8',
)
  .split(/^== .*/m)
  .map(rowsOf)

test.each(withoutWaiting!)('"%s" is heard by %s', (line, hearer) => {
  expect(hearerOf(line, { isWorkerWaiting: false })).toBe(hearer)
})

test.each(whileWaiting!)('while a worker waits, "%s" is heard by %s', (line, hearer) => {
  expect(hearerOf(line, { isWorkerWaiting: true })).toBe(hearer)
})

test.each(answers!)('a worker that ends with "%s" decides %s', (answer, decision) => {
  const body = answer.replaceAll(' / ', '\n')
  expect(evaluateCommanderSupervisorBoundary({ body }).decision).toBe(decision)
})

function rowsOf(section: string): [sentence: string, heading: string][] {
  let heading = ''
  return section.split('\n').flatMap(line => {
    if (/^\w/.test(line)) heading = line
    return line.startsWith(' ') ? [[line.trim(), heading]] : []
  })
}
