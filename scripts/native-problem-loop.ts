/** `native-problem-loop --job <file>`: the worker of one fix run. It tells its progress as lines of JSON. */
import { readFileSync } from 'node:fs'
import { scriptPathIn } from '../src/lib/base/process/scriptLauncher'
import type { Progress } from '../src/lib/pains/fixRuns/job'
import { runNativeProblemJob } from '../src/lib/pains/fixRuns/worker/runNativeProblemJob'
import { runScript } from './lib/runScript'

runScript(
  { options: { job: { type: 'string' } } },
  async ({ values: { job: jobFile }, machine, appPath }) => {
    if (!jobFile) throw new Error('Usage: native-problem-loop --job <file>')
    const job = { ...JSON.parse(readFileSync(jobFile, 'utf8')), jobFile }
    const adapterPath = scriptPathIn(appPath, 'native-codex-external')
    return (await runNativeProblemJob(job, { machine, adapterPath, report })).ok ? 0 : 1
  },
)

function report(progress: Progress): void {
  console.log(JSON.stringify({ nativeProblemLoop: true, ...progress }))
}
