/** `codex-outside <run as JSON>`: stands for Codex in the isolated work of a Mac, in which Codex itself could run no command. */
import { text } from 'node:stream/consumers'
import { askOutside, type OutsideNews } from '../src/lib/memberRuns/isolation/askOutside'
import { OUTSIDE } from '../src/lib/memberRuns/isolation/codexRun'
import { runScript } from './lib/runScript'

const STOPPED = 143

runScript({ strict: false }, async ({ args: [run = ''], catchStop }) => {
  const { [OUTSIDE]: outside = '', CODEX_HOME: codexHome } = process.env
  const stopSignal = catchStop()
  const request = { run: JSON.parse(run), prompt: await text(process.stdin), codexHome }
  let exit = 1
  function hear({ out = '', err = '', error = '', status }: OutsideNews) {
    process.stdout.write(out)
    process.stderr.write(err + error)
    if (status !== undefined) exit = status ?? STOPPED
  }
  await askOutside(outside, request, hear, stopSignal)
  return exit
})
