/**
 * What also works while nobody listens: the store of the person's taps, and the daily run that tunes the judge by them.
 */
import { delimiter, join } from 'node:path'
import { app } from '../../../shell'
import { createAmbientJudge } from '../../lib/ambient/judge/ambientJudge'
import { judgeRoute } from '../../lib/ambient/judge/judgeRoute'
import { WORDINGS } from '../../lib/ambient/judge/wordings'
import { createAmbientLearning } from '../../lib/ambient/learning/learningStore'
import { nightListenerScriptPath } from '../../lib/ambient/programs'
import { createAmbientDaily } from '../../lib/ambient/tuning/dailyRun'
import { applicationNoiseScore } from '../../lib/ambient/tuning/noiseScore'
import { createExecutableSearch, firstExistingFileAsync } from '../../lib/base/process/findExecutable'
import type { Areas } from '..'

export type AmbientLearningParts = Awaited<ReturnType<typeof assembleAmbientLearning>>

export async function assembleAmbientLearning(areas: Areas, isActive: () => boolean) {
  const { account, application, backend, launch } = areas
  const [nightRoot, legacyRoot] = [join(launch.dataFolder, 'ambient'), join(launch.dataFolder, 'night')]
  const listenerScript = await nightListenerScriptPath(launch.env, launch.appPath)
  const env = { ...application.agentPathEnv() }
  // The demo pretends a Mac and its programs for this area alone.
  const { TARQUEN_FAKE_AMBIENT_MACHINE: pretended } = launch.env
  if (pretended) env.PATH = join(pretended, 'bin') + delimiter + env.PATH

  const learning = createAmbientLearning(nightRoot, account.whoIsIn)
  /** Each judge has its own back-off. */
  const createNightModeJudge = () =>
    createAmbientJudge({
      env: launch.env,
      fetchNuvro: judgeRoute(account.getConfigPayloadAsync, backend.apiJson),
      activeWordingId: async () => (await learning.state()).wordingId,
    })
  async function findUv(): Promise<string> {
    const { fetchedUvPath } = await import('../../lib/homePlayer/setup/uvRuntime')
    const fetched = fetchedUvPath(join(app.getPath('userData'), 'runtime'))
    return (await firstExistingFileAsync([fetched])) || createExecutableSearch(() => env)('uv')
  }
  const daily = createAmbientDaily({
    root: nightRoot,
    learning,
    judge: createNightModeJudge(),
    wordings: WORDINGS,
    isActive,
    noiseScore: applicationNoiseScore({
      listenerScript: () => listenerScript,
      roots: [nightRoot, legacyRoot],
      env,
      ...(launch.isPackaged && { findUv }),
    }),
  })
  return { nightRoot, legacyRoot, listenerScript, env, pretended, learning, daily, createNightModeJudge }
}
