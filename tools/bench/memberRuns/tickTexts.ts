import { composeBootPrompt } from '../../../src/lib/memberRuns/prompt/bootPrompt'
import type { Measure } from '../measurement'

const facts = { member: 'ana', sourceRoot: '/garden', cwd: '/garden/.worktrees/ana', wallSeconds: 900 }
const handoff = { id: 'h1', from: 'bo', ask: 'Water the beans' }

/** Measures the texts that the engine of a teammate's run reads at its start. */
export const measure: Measure = async () =>
  Object.entries({
    'A tick': facts,
    'A tick whose score is measured': { ...facts, scoreGated: true },
    'A long run': { ...facts, keepWorking: true },
    'A handoff': { ...facts, handoff },
  }).map(([name, run]) => ({ name, unit: 'characters', runs: [composeBootPrompt(run).length], aim: 9000 }))
