/** A slow line can't move within a tick. What stands for it is a new test that fails on the old source and passes now. */
import { lstat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { demand } from '../../base/errors'
import { readsOutside, writesOutside } from '../../base/files/outside'
import type { Git } from '../../base/process/git'
import { REPRO_TEST_FOLDER, type ReproTest } from '../../pains/productScore/keepPolicy'
import { runNode } from '../../pains/productScore/runNode'
import { withScratchCopy } from '../../pains/productScore/scratchCopy'
import { mkdir, readFile, writeFile } from '../../projects/ownFiles'
import type { GitSnapshot } from './gitEvidence'

export const FREE_TEST_MARK = '// spends: nothing'

const HARMLESS_VARIABLES = ['PATH', 'HOME', 'TMPDIR', 'LANG', 'LC_ALL', 'TZ', 'ELECTRON_RUN_AS_NODE']
const BROKEN_SET_UP = /MODULE_NOT_FOUND|SyntaxError/

/** For code that an engine wrote and that runs outside its sandbox: no credential, no real engine, no keychain. */
export const envForUntrustedCode = (env: NodeJS.ProcessEnv): NodeJS.ProcessEnv => ({
  ...Object.fromEntries(Object.entries(env).filter(([name]) => HARMLESS_VARIABLES.includes(name))),
  CI: '1',
  TARQUEN_SMOKE_ALLOW_REAL_ENGINES: '0',
  TARQUEN_ALLOW_MAC_KEYCHAIN: '0',
})

interface ReproRequest {
  execRoot: string
  gitBefore: GitSnapshot
  lineId: string
  changedFiles: string[]
  env: NodeJS.ProcessEnv
}

/** Never fails: whatever goes wrong proves nothing. */
export const verifyRepro = (git: Git, request: ReproRequest): Promise<ReproTest | null> =>
  prove(git, request).catch(() => null)

async function prove(git: Git, request: ReproRequest): Promise<ReproTest | null> {
  const { execRoot, gitBefore, lineId, changedFiles, env } = request
  const names = ['mjs', 'cjs'].map(extension => `${REPRO_TEST_FOLDER}${lineId}.test.${extension}`)
  const path = changedFiles.find(file => names.includes(file))
  // Unless the copy was clean, `head` isn't the old source.
  if (!path || !gitBefore.clean) return null
  if ((await git.runGit(execRoot, ['cat-file', '-e', `${gitBefore.head}:${path}`])).ok) return null
  const test = join(execRoot, path)
  if (!(await lstat(test)).isFile() || (await readsOutside(test, execRoot))) return null
  const text = await readFile(test, 'utf8')
  if (!text.includes(FREE_TEST_MARK)) return null

  const runTestIn = (cwd: string) =>
    runNode(['--test', path], { cwd, env, timeoutMs: 30_000, maxOutput: 2 ** 20 })
  const copy = {
    root: execRoot,
    commit: gitBefore.head,
    prefix: 'product-score-repro-',
    git: (args: string[]) => git.runGit(execRoot, args),
  }
  const before = await withScratchCopy(copy, async oldSource => {
    const copied = join(oldSource, path)
    demand(!(await writesOutside(copied, oldSource)), 'A link leads out of the old source.')
    await mkdir(dirname(copied), { recursive: true })
    await writeFile(copied, text)
    return runTestIn(oldSource)
  })
  if (before?.status !== 1) return null
  if (!before.output.includes('ERR_ASSERTION') || BROKEN_SET_UP.test(before.output)) return null
  const after = await runTestIn(execRoot)
  return after.status === 0 ? { path, added: true, beforePassed: false, afterPassed: true } : null
}
