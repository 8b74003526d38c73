import type { Measure } from '../measurement'
import { callInPage } from '../pageModule'

/** The most characters that should be sent with "Thanks!". Four characters are about one token. */
const AIMS: Record<string, number> = {
  'Claude: the first message': 10_000,
  'Claude: a later message': 100,
  'Codex: the first message': 10_000,
  'Codex: a later message': 100,
  'After a switch': 30_000,
  'Cursor: every message': 20_000,
  'Nuvro 2: every message': 2500,
  'A teammate: the first message': 40_000,
  'A teammate: a later message': 3000,
  'A teammate on Cursor: every message': 50_000,
  'Talk with the Commander': 25_000,
  'A worker of the Commander': 13_000,
  '"Get it done"': 13_000,
}

export const measure: Measure = async screen => {
  const lengths = await callInPage<Record<string, number>>(
    'test/page/bench/turnTexts.ts',
    'measureTurnTexts',
    screen,
  )
  return Object.entries(lengths).map(([name, length]) => ({
    name,
    unit: 'characters',
    runs: [length],
    aim: AIMS[name] ?? 0,
  }))
}
