/** The application's source with a bare remote, on a pretended Mac with the stand-in fleet and engines. */
import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Job } from '../../src/lib/pains/fixRuns/job'
import { fakeClaude } from '../fakes/claude/fakeClaude'
import { fakeCodex } from '../fakes/codex/fakeCodex'
import { fixableSource } from '../fakes/fixableSource'
import { fakeMac } from '../fakes/mac/fakeMac'
import { fakeNuvro, fakeNuvroBin } from '../fakes/nuvro/fakeNuvro'
import { gitProject } from './gitProject'
import { temporaryFolder } from './temporaryFolder'

export const fakeCliRoot = dirname(fakeNuvroBin)

export function fixRunsAtWork() {
  const { home, root, project, publish, checkoutAt } = gitProject(fixableSource())
  const colleague = publish()
  project.write({ '.nuvro/native-problem-loop.json': '{ "verifier": "node --version" }' })
  const [mac, codex, claude, nuvro] = [fakeMac(), fakeCodex(), fakeClaude(), fakeNuvro()]
  const stateDir = join(home, '.tarquen/problem-loops')
  mkdirSync(stateDir, { recursive: true })

  function jobFor(problem: string, more: Partial<Job> = {}): Job {
    const runId = `problem-${randomUUID()}`
    return {
      runId,
      jobFile: join(stateDir, `${runId}.json`),
      stage: 'building',
      projectPath: root,
      sourceThreadId: 't_1',
      problem,
      target: 'desktop',
      cliRoot: fakeCliRoot,
      ...more,
    }
  }

  return {
    ...{ home, root, project, colleague, stateDir, codex, claude, nuvro, jobFor },
    machine: mac.machine,
    origin: checkoutAt(join(home, 'origin.git')),
    /** The fleet leaves its checkouts in the temporary folder. */
    env: { ...mac.env, ...codex.env, ...claude.env, ...nuvro.env, HOME: home, TMPDIR: temporaryFolder() },
  }
}
