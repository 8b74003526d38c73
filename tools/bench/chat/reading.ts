import type { Measure } from '../measurement'
import { callInPage } from '../pageModule'

interface Read {
  opened: number
  frames: number[]
  jumped: number
}

const rounds = 3

/** Measures what a person notices in a chat of 5,000 messages. */
export const measure: Measure = async screen => {
  const module = 'test/page/bench/reading.tsx'
  const read: Read[] = []
  for (let round = 0; round < rounds; round++)
    read.push(await callInPage<Read>(module, 'measureReading', screen))
  const jumped = Math.max(...read.map(({ jumped }) => jumped))
  // Positions on a screen are whole pixels, so one pixel is allowed.
  if (jumped > 1) throw new Error(`Text that was being read jumped by ${jumped} pixels.`)
  return [
    {
      name: 'Opening a chat of 5,000 messages',
      unit: 'ms',
      runs: read.map(({ opened }) => opened),
      aim: 300,
    },
    {
      name: 'One frame of reading it upwards',
      unit: 'ms',
      runs: read.flatMap(({ frames }) => frames),
      aim: 17,
    },
  ]
}
