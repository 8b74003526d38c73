import type { Measure } from '../measurement'
import { callInPage } from '../pageModule'

interface Edited {
  opened: number
  keys: number[]
}

const rounds = 3

/** Measures what a person notices in a markdown document of 1 MB. */
export const measure: Measure = async screen => {
  const edited: Edited[] = []
  for (let round = 0; round < rounds; round++)
    edited.push(await callInPage<Edited>('test/page/bench/editing.tsx', 'measureEditing', screen))
  return [
    { name: 'Opening a document of 1 MB', unit: 'ms', runs: edited.map(({ opened }) => opened), aim: 500 },
    { name: 'One key in it', unit: 'ms', runs: edited.flatMap(({ keys }) => keys), aim: 16 },
  ]
}
