import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { createCloudFolder } from '../../../src/lib/cloudFolders/engine/cloudFolder'
import { startFakeBackend } from '../../../test/fakes/backend/server'
import { signInOf } from '../../../test/fakes/backend/tokens'
import { binding, localNeeds, personalApi } from '../../../test/support/cloudFolders/localNeeds'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import type { Measure } from '../measurement'
import { withHome } from '../running'

const rounds = 7

/** Measures what automatic syncing does after every edit and tick, in the largest folder that it accepts. */
export const measure: Measure = () =>
  withHome(async home => {
    const backend = await startFakeBackend()
    const target = { root: join(home, 'garden'), binding }
    const files = Array.from({ length: 20_000 }, (_, n) => [`src/${n % 20}/${n % 1000}/${n}.ts`, `// ${n}`])
    for (const folder of [target.root, join(backend.computers.ofPerson().folder, 'projects/garden')])
      writeTree(folder, Object.fromEntries(files))
    execFileSync('git', ['init', '-q'], { cwd: target.root })
    const engine = createCloudFolder({
      local: localNeeds(home),
      api: personalApi(backend.url, signInOf().token),
    })
    const { error } = await engine.sync(target).finally(backend.close)

    const checks: number[] = []
    const stalls: number[] = []
    for (let round = 0; round < rounds; round++) {
      const delay = monitorEventLoopDelay({ resolution: 1 })
      delay.enable()
      const start = performance.now()
      if (await engine.hasLocalChanges(target)) throw new Error(error ?? 'An unchanged folder has changes.')
      checks.push(performance.now() - start)
      // The monitor records the last stretch only at its next turn.
      await new Promise(resolve => setTimeout(resolve, 2))
      delay.disable()
      stalls.push(delay.max / 1e6)
    }
    return [
      { name: 'Checking an unchanged folder of 20,000 files', unit: 'ms', runs: checks, aim: 1000 },
      { name: 'Longest stall of the thread meanwhile', unit: 'ms', runs: stalls, aim: 50 },
    ]
  })
