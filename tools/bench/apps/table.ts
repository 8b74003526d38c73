import type { Measure } from '../measurement'
import { callInPage } from '../pageModule'

/** Measures a long table of a screen: each step has to fit into one frame. */
export const measure: Measure = async screen => {
  const { sorts, scrolls } = await callInPage<Record<'sorts' | 'scrolls', number[]>>(
    'test/page/bench/table.tsx',
    'measureTable',
    screen,
  )
  return [
    { name: 'Sorting a table of 5,000 rows', unit: 'ms', runs: sorts, aim: 16 },
    { name: 'One step of scrolling it', unit: 'ms', runs: scrolls, aim: 16 },
  ]
}
