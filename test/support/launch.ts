/**
 * Runs the built application for a test or a measurement: with a home folder of its own, which holds everything it
 * writes, and with none of the settings of whoever runs the test.
 */
import type { ChildProcess } from 'node:child_process'
import { cpSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { startBound } from './boundProcess'

export interface LaunchOptions {
  /** The person's home folder in this test. A second launch with the same home finds the first's files. */
  home: string
  args?: string[]
  env?: Record<string, string>
  /** The folder that it is started in. */
  cwd?: string
  /** Another main script than the application's, as a path below dist/: `scripts/<name>.js`. */
  script?: string
  /** Another application folder than the one under test. */
  appPath?: string
}

export interface Launch {
  readonly process: ChildProcess
  readonly home: string
  /** What it has printed so far. */
  readonly printed: { out: string; err: string }
  /** Settles with the exit code, or the signal that ended it. */
  readonly exited: Promise<number | string>
}

/** Leads connections of our programs and the browser to the outside to a closed port. */
const NO_OUTSIDE = {
  http_proxy: 'http://127.0.0.1:9',
  https_proxy: 'http://127.0.0.1:9',
  no_proxy: 'localhost,127.0.0.1,::1',
  // The main process asks these without a proxy.
  TARQUEN_BACKEND_URL: 'http://127.0.0.1:9',
  TARQUEN_MODEL_CATALOG_URL: 'http://127.0.0.1:9/models',
}

/** A copy, which no build changes during the tests. */
export const testedApp = process.env.TARQUEN_TESTED_APP ?? fileURLToPath(new URL('../..', import.meta.url))

export function launch({
  home,
  args = [],
  env = {},
  cwd = home,
  script = 'main.js',
  appPath = testedApp,
}: LaunchOptions): Launch {
  const temporary = join(home, 'tmp')
  mkdirSync(temporary, { recursive: true })
  const child = startBound(process.execPath, [join(appPath, 'dist', script), ...args], {
    cwd,
    env: {
      ...withoutOwnSettings(process.env),
      HOME: home,
      TMPDIR: temporary,
      // The checkout may be an agent's worktree, which mustn't matter.
      TARQUEN_AGENT_RUN: '0',
      TARQUEN_TEST_VISIBLE: '1',
      TARQUEN_ALLOW_APP_LAUNCH: '1',
      // Otherwise the search for career points walks the folder above, with the homes of all other tests.
      TARQUEN_WORKSPACE_FOLDER: join(home, 'dedir'),
      ...NO_OUTSIDE,
      ...env,
    },
  })
  const printed = { out: '', err: '' }
  child.stdout!.setEncoding('utf8').on('data', text => {
    printed.out += text
  })
  child.stderr!.setEncoding('utf8').on('data', text => {
    printed.err += text
  })
  const exited = new Promise<number | string>(resolve =>
    child.on('close', (code, signal) => resolve(code ?? signal ?? 'unknown')),
  )
  return { process: child, home, printed, exited }
}

/** Lays the application's own files into a folder, as a release has them. */
export function installCopy(appPath: string): void {
  for (const folder of ['dist', 'shell/host', 'scripts/lib/background-cli.sb'])
    cpSync(join(testedApp, folder), join(appPath, folder), {
      recursive: true,
      dereference: true,
      filter: file => !file.endsWith('.map'),
    })
}

function withoutOwnSettings(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const own =
    /^(TARQUEN|NUVRO|ANTHROPIC|CLAUDE|CODEX|OPENAI|XDG|VITEST|NODE|npm)_|^(CLAUDECODE|TEST|VITEST|CI)$/
  return Object.fromEntries(Object.entries(env).filter(([name]) => !own.test(name)))
}

/** The processes that name this home folder in their command line or environment. Empty on other systems than Linux. */
export function processesOf(home: string): { pid: number; command: string }[] {
  if (process.platform !== 'linux') return []
  return readdirSync('/proc')
    .filter(name => /^\d+$/.test(name))
    .map(pid => ({
      pid: Number(pid),
      command: read(`/proc/${pid}/cmdline`),
      env: read(`/proc/${pid}/environ`),
    }))
    .filter(({ command, env }) => command.includes(home) || env.includes(`=${home}`))
    .map(({ pid, command }) => ({ pid, command: command.replaceAll('\0', ' ').slice(0, 200) }))
}

/** Empty for a process that has just gone. */
function read(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
