/** For the operator of a field trial: holds its record against the receipts, whose paths begin at the record's folder. */
import { readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { verifyLocalFleetTrial } from '../src/lib/homePlayer/fleet/trial/verifyTrial'
import { runScript } from './lib/runScript'

runScript(
  { allowPositionals: true, options: { 'allow-synthetic': { type: 'boolean' } } },
  async ({ positionals: [file], values }) => {
    if (!file) throw new Error('Usage: scripts/verify-local-fleet-trial [--allow-synthetic] <record.json>')
    const verdict = await verifyLocalFleetTrial(JSON.parse(await readFile(file, 'utf8')), {
      baseDir: dirname(file),
      allowSynthetic: values['allow-synthetic'],
    })
    console.log(JSON.stringify(verdict, null, 2))
    return verdict.ok ? 0 : 1
  },
)
