/** `native-codex-external [-m <model>] [-c model_reasoning_effort=<level>] <prompt>`: the sealed builder of a fix. */
import { runNativeCodex } from '../src/lib/pains/fixRuns/codex/runNativeCodex'
import { runScript } from './lib/runScript'

/** In the copy that may replay a candidate, the worker writes a record behind the equals sign (replayAdapter.ts). */
const TRUSTED_REPLAY = 'NUVRO_TRUSTED_REPLAY='

runScript({ strict: false }, async ({ args, machine }) => {
  const record = Buffer.from(TRUSTED_REPLAY.split('=')[1] ?? '', 'base64url').toString()
  await runNativeCodex(args, machine, record ? JSON.parse(record) : null)
  return 0
})
