/** `codex-outside <run as JSON>`: stands for Codex in the isolated work of a Mac, in which Codex itself could run no command. */
import { text } from 'node:stream/consumers'
import { askOutside } from '../src/lib/memberRuns/isolation/askOutside'
import { OUTSIDE } from '../src/lib/memberRuns/isolation/codexRun'
import { runScript } from './lib/runScript'

const STOPPED = 143

runScript({ strict: false }, async ({ args, catchStop }) => {
  const stopSignal = catchStop()
  const request = {
    run: JSON.parse(args[0] ?? ''),
    prompt: await text(process.stdin),
    codexHome: process.env.CODEX_HOME,
  }
  let exit = 1
  function hear({ out, err, error, status }: Record<string, unknown>) {
    if (out) process.stdout.write(String(out))
    if (err ?? error) process.stderr.write(String(err ?? error))
    if (status !== undefined) exit = Number(status ?? STOPPED)
  }
  await askOutside(process.env[OUTSIDE] ?? '', request, hear, stopSignal)
  return exit
})
