/** Which checks also fail on the upstream main. Shipping a change records this, and the product score reads it. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import * as z from 'zod/mini'
import { createGit } from '../../base/process/git'
import { readJsonStrict, writeJsonAtomic } from '../../projects/ownFiles'
import { launchesApp } from '../appLaunch/launchDeclaration'
import { appLaunchSignals } from '../appLaunch/launchSignals'
import { type ScratchCopy, withScratchCopy } from './scratchCopy'

const MainChecks = z.looseObject({
  checks: z.array(z.looseObject({ test: z.string(), ok: z.boolean() })).check(z.minLength(1)),
})

export interface BrokenSearch {
  repoRoot: string
  /** Such as "origin/main". */
  upstream: string
  /** The checks that failed on the candidate. */
  failing: { test: string }[]
  git: ScratchCopy['git']
  run: (
    command: string,
    args: string[],
    options: { cwd: string },
  ) => { ok: boolean } | Promise<{ ok: boolean }>
  inPool: <Item>(items: Item[], worker: (item: Item) => Promise<void>) => Promise<unknown>
  /** The caller may open the application on this computer. */
  launchHere?: boolean
}

const mainChecksPath = (root: string) => join(root, '.nuvro/state/main-checks.json')

/** Null for a missing or invalid file. */
export async function readMainChecks(root: string) {
  const read = await readJsonStrict(mainChecksPath(root))
  return (read.ok && MainChecks.safeParse(read.json).data) || null
}

export async function mainRevision(root: string, ref = 'origin/main'): Promise<string | null> {
  const { runGit } = createGit(() => process.env)
  const { ok, stdout } = await runGit(root, ['rev-parse', '--verify', ref], { timeoutMs: 30_000 })
  return ok ? stdout : null
}

/** A check's version on main may lack the declaration that it opens the application, so its text is searched too. */
export const mayRerunOnMain = (script: string, { launchHere = false } = {}): boolean =>
  launchHere || (!launchesApp(script) && appLaunchSignals(script).length === 0)

/** Runs the failing checks on a copy of main, records the results, and returns those that fail there too. */
export async function findAlreadyBroken(search: BrokenSearch): Promise<Set<string>> {
  const { repoRoot: root, upstream, failing, git, run, inPool } = search
  if (failing.length === 0) return new Set()
  const revision = await mainRevision(root, upstream)
  const observed = new Map<string, boolean>()
  await withScratchCopy({ root, commit: upstream, prefix: 'tarquen-ship-base-', git }, cwd =>
    inPool(failing, async ({ test }) => {
      const script = await readFile(join(cwd, test), 'utf8').catch(() => null)
      if (script !== null && mayRerunOnMain(script, search))
        observed.set(test, (await run(process.execPath, [test], { cwd })).ok)
    }),
  )
  if (observed.size > 0) await recordObservations(root, revision, observed)
  return new Set([...observed.keys()].filter(test => !observed.get(test)))
}

async function recordObservations(root: string, revision: string | null, observed: Map<string, boolean>) {
  const earlier = (await readMainChecks(root))?.checks ?? []
  const merged = new Map([...earlier.map(({ test, ok }) => [test, ok] as const), ...observed])
  await writeJsonAtomic(mainChecksPath(root), {
    revision,
    measuredAt: new Date().toISOString(),
    scope: 'ship focused baseline observations',
    checks: [...merged].map(([test, ok]) => ({ test, ok })),
  })
}
