/** Launch agents that were made for a single run of a worker and never removed, from any project. */
import { readdir, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { ifMissing, messageOf } from '../../../base/errors'
import { type Launchctl, launchAgentsFolder, readLaunchAgent } from '../../../base/process/launchAgent'

export type StaleWorker = Awaited<ReturnType<typeof readWorker>>

export async function listStaleWorkers(home: string, prefix: string): Promise<StaleWorker[]> {
  const folder = launchAgentsFolder(home)
  const labelStart = `${prefix}.claude-frontend-worker.`
  const names = ((await readdir(folder, { withFileTypes: true }).catch(ifMissing)) ?? [])
    .filter(entry => entry.isFile() && entry.name.startsWith(labelStart) && entry.name.endsWith('.plist'))
    .map(({ name }) => name)
  return Promise.all(names.sort().map(name => readWorker(join(folder, name), labelStart)))
}

export async function removeStaleWorkers(workers: StaleWorker[], launchctl: Launchctl) {
  const [removed, failed]: [object[], object[]] = [[], []]
  for (const worker of workers) {
    // Fails for an agent that isn't loaded, whose file goes, too.
    const bootout = await launchctl.bootout(worker.label)
    await rm(worker.plistPath, { force: true }).then(
      () => removed.push({ ...worker, bootout }),
      error => failed.push({ ...worker, bootout, error: messageOf(error) }),
    )
  }
  return { removed, failed }
}

async function readWorker(plistPath: string, labelStart: string) {
  const strings = (await readLaunchAgent(plistPath))?.strings ?? []
  const workerPath = strings.find(text => text.endsWith('.worker.sh')) ?? null
  return {
    label: strings.find(text => text.startsWith(labelStart)) ?? basename(plistPath, '.plist'),
    plistPath,
    projectPath: workerPath?.split('/nuvro/runs/claude-frontend-worker/')[0] ?? null,
    workerPath,
    promptPath: strings.find(text => text.endsWith('.prompt.txt')) ?? null,
  }
}
