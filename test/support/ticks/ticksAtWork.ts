import { once } from 'node:events'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { onTestFinished, vi } from 'vitest'
import { createFileQueue } from '../../../src/lib/base/files/fileQueue'
import { jsonOf } from '../../../src/lib/base/json/json'
import { createTrustedFolders } from '../../../src/lib/security/folderTrust/trustedFolders'
import { startBound } from '../boundProcess'
import { gitProject } from '../gitProject'
import { buildScript } from '../sampleScript/build'

export const EXECUTE = ['--execute', '--confirm-autonomy-policy']
export const ADA_BRANCH = 'codex/member-operate/ada'

const GARDEN = {
  '.gitignore': '.nuvro/\nnuvro/runs/\nruns.jsonl\nlogs/\n',
  'nuvro/team/ada/MEMBER.md': '# Ada\n',
}

/** The real script in a real repository with one member, Ada. The tool and the engine are a few lines of the shell. */
export async function ticksAtWork(files: Record<string, string> = {}) {
  const repository = gitProject({ ...GARDEN, ...files })
  const { home, root } = repository
  await createTrustedFolders({ home, ...createFileQueue() }).trust(root)
  const script = await buildScript(join(home, 'app'), 'scripts/member-operate.ts')
  const program = (name: string) => (lines: string) =>
    writeFileSync(join(home, name), `#!/bin/sh\n${lines}\n`, { mode: 0o755 })
  const [tool, engine] = [program('tool'), program('engine')]
  tool(`echo '{"decision":"tick","active_goal":{"id":"g1","title":"Water the roses"}}'`)
  engine('true')
  const engines = ['CODEX', 'CLAUDE', 'DEVIN', 'QV'].map(name => [
    `TARQUEN_${name}_BIN`,
    join(home, 'engine'),
  ])
  const env = { ...repository.env, ...Object.fromEntries(engines) }

  function start(args: string[], moreEnv: NodeJS.ProcessEnv = {}, cwd = root) {
    const words = [script, ...args, '--nuvro-bin', join(home, 'tool')]
    const child = startBound(process.execPath, words, { cwd, env: { ...env, ...moreEnv } })
    onTestFinished(() => void child.kill('SIGKILL'))
    const ended = Promise.all([once(child, 'exit'), text(child.stdout!), text(child.stderr!)]).then(
      ([[exit], stdout, stderr]) => ({ exit, stdout, stderr, ...parsed(stdout) }),
    )
    return { child, ended }
  }

  const read = (path: string) => (existsSync(join(root, path)) ? readFileSync(join(root, path), 'utf8') : '')
  return {
    ...repository,
    tool,
    engine,
    start,
    read,
    /** Answers its payload, with `exit`, `stdout` and `stderr` beside the fields. */
    tick: (...args: string[]) => start(['ada', '--json', '--no-prime', ...args]).ended,
    /** One of Ada's state files; undefined when there is none. */
    state: (kind: string) => parsed(read(`.nuvro/state/member-loops/ada.${kind}.json`)),
    /** Until a stand-in has made this file in the home folder. */
    seen: (name: string) => vi.waitUntil(() => existsSync(join(home, name)), { timeout: 15_000 }),
  }
}

/** Untyped, for a test to look into; undefined for what is no JSON. */
const parsed = (json: string) => (jsonOf(json) ? JSON.parse(json) : undefined)
