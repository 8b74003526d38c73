import { readFileSync } from 'node:fs'
import { GATE_PATH } from '../../src/lib/pains/fixRuns/job'

/** The least that a fix run takes for the application's own source: the real gate, and a type checker that agrees. */
export const fixableSource = (): Record<string, string> => ({
  'package.json': '{ "type": "module" }\n',
  '.gitignore': 'node_modules\nnuvro/runs\n.nuvro\n',
  [GATE_PATH]: readFileSync(GATE_PATH, 'utf8'),
  'node_modules/typescript/bin/tsc': '',
})
