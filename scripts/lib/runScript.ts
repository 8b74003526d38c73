/**
 * The frame of every script. `scripts/<name>.ts` calls it once, and leaves the work to `src/lib` or `scripts/lib`:
 *
 *     runScript({ options: { json: { type: 'boolean' } } }, async ({ values, machine }) => {
 *       console.log(…)
 *       return found ? 0 : 1
 *     })
 *
 * What is thrown, a wrong argument too, is told on standard error and ends it with status 1. Never call
 * `process.exit`: it loses what a pipe hasn't taken yet.
 */
import { fileURLToPath } from 'node:url'
import { type ParseArgsConfig, parseArgs } from 'node:util'
import { describeError, ignoreBrokenPipe } from '../../src/lib/application/startup/processGuards'
import { detectMachine, type Machine } from '../../src/lib/base/machine'

export interface ScriptContext {
  /** The arguments as given, for a script that hands them on or has rules of its own. */
  args: string[]
  machine: Machine
  /** The application folder. */
  appPath: string
  /**
   * For a script that has to tidy up. From now on a stop from outside aborts this signal instead of ending the process;
   * a second one ends it. If the script then answers no status, it is the shell's for such a stop.
   */
  catchStop(): AbortSignal
}

type ExitStatus = number | undefined

const STOP_STATUS = { SIGHUP: 129, SIGINT: 130, SIGTERM: 143 }

export async function runScript<const Config extends ParseArgsConfig>(
  config: Config,
  main: (context: ReturnType<typeof parseArgs<Config>> & ScriptContext) => ExitStatus | Promise<ExitStatus>,
): Promise<never> {
  ignoreBrokenPipe(process.stdout)
  // A broken standard error can't be reported anywhere.
  process.stderr.on('error', () => {})
  const stop = createStop()
  let status: ExitStatus
  try {
    status = await main({
      ...parseArgs(config),
      args: process.argv.slice(2),
      machine: detectMachine(process.env),
      // Built, this lies in dist/scripts/.
      appPath: fileURLToPath(new URL('../..', import.meta.url)),
      catchStop: stop.catchStop,
    })
  } catch (error) {
    console.error(describeError(error).message)
    status = stop.status() ?? 1
  }
  await Promise.all(
    [process.stdout, process.stderr].map(stream => new Promise(done => stream.write('', done))),
  )
  process.exit(status ?? stop.status() ?? 0)
}

function createStop() {
  let controller: AbortController | undefined
  let status: ExitStatus
  const signals = Object.keys(STOP_STATUS)

  function stopped(signal: keyof typeof STOP_STATUS) {
    for (const name of signals) process.off(name, stopped)
    status = STOP_STATUS[signal]
    controller?.abort(new Error(`Stopped by ${signal}.`))
  }

  return {
    status: () => status,
    catchStop() {
      if (!controller) for (const name of signals) process.on(name, stopped)
      controller ??= new AbortController()
      return controller.signal
    },
  }
}
