import type { Measure } from '../measurement'
import { callInPage } from '../pageModule'

export const measure: Measure = async screen => [
  {
    name: 'One key in quick open among 50,000 files',
    unit: 'ms',
    runs: await callInPage<number[]>('test/page/bench/quickOpen.tsx', 'measureQuickOpen', screen),
    aim: 50,
  },
]
