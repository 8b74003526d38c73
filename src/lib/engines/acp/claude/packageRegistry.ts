import type { RunProcessCapture } from '../../../base/process/runProcessCapture'

const TIME_LIMIT_MS = 8000

/** Asks the registry that the package runner will download from, unless `TARQUEN_NPM_REGISTRY_URL` names another. */
export function createLatestVersionLookup(needs: {
  env: NodeJS.ProcessEnv
  runProcessCapture: RunProcessCapture
}) {
  const registryUrl = async () =>
    needs.env.TARQUEN_NPM_REGISTRY_URL ||
    (await needs.runProcessCapture('npm', ['config', 'get', 'registry'], { timeoutMs: TIME_LIMIT_MS })).stdout

  return async (packageName: string): Promise<unknown> => {
    const registry = (await registryUrl()).trim().replace(/\/$/, '')
    const answer = await fetch(`${registry}/${packageName}/latest`, {
      signal: AbortSignal.timeout(TIME_LIMIT_MS),
    })
    return answer.json()
  }
}
