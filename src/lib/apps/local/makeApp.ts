/** "Make an app": one turn of a model, which gives a new app in the project's catalog or a sentence on why not. */
import type { AppDescriptor, Result } from '../../../types'
import { answerOrRefuse, refuse } from '../../base/answers'
import { extractExperienceJson } from '../../base/json/modelReply'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { GenerationEngines, GenerationTurn } from '../generation/generationEngines'
import { buildLocalAppFiles, buildLocalAppPrompt, cleanRequest } from './design'
import type { LocalCatalog } from './localCatalog'

const LOCAL_TURN = { timeoutMs: 60_000, budgetUsd: '0.10' }

export interface MakeAppNeeds {
  engines: GenerationEngines
  localCatalog: Pick<LocalCatalog, 'installGenerated' | 'resolve'>
  logTelemetry: LogTelemetry
}

export type MakeApp = (
  projectPath: string,
  words: unknown,
) => Promise<Result<{ app?: AppDescriptor; unsupported?: boolean }>>

export function createMakeApp({ engines, localCatalog, logTelemetry }: MakeAppNeeds): MakeApp {
  async function design(prompt: string): Promise<GenerationTurn & { source: string }> {
    const fast = await answerOrRefuse(() => engines.generateBlockTextViaNuvro2Fast(prompt))
    if (fast.ok) return { ...fast, source: 'nuvro2-fast' }
    return {
      ...(await answerOrRefuse(() => engines.runAppGenerationTurn(prompt, LOCAL_TURN))),
      source: 'local-cli',
    }
  }

  return async (projectPath, words) => {
    const startedAt = Date.now()
    const log = (facts: object) =>
      logTelemetry('local_app_create', { ...facts, durationMs: Date.now() - startedAt })
    const request = cleanRequest(words)
    if (!request) return refuse('Say what the app should keep track of.')

    const turn = await design(buildLocalAppPrompt(request))
    if (!turn.ok) {
      log({ ok: false, stage: 'generate' })
      return refuse(
        turn.timedOut
          ? 'That took too long. Try again in a moment.'
          : 'Nuvro could not design the app right now. Sign in to Nuvro or Claude Code, then try again.',
      )
    }

    const { source } = turn
    const files = buildLocalAppFiles(extractExperienceJson(turn.text), { request })
    if (!files.ok) {
      log({ ok: false, stage: files.unsupported ? 'unsupported' : 'validate', source })
      return { unsupported: false, ...files }
    }

    const { slug, manifest, schema } = files
    const saved = await answerOrRefuse(async () => {
      await localCatalog.installGenerated({ projectPath, slug, manifest, schema })
      return localCatalog.resolve(projectPath, slug)
    })
    if (!saved.ok) {
      log({ ok: false, stage: 'install', source })
      return refuse('The app could not be saved. Nothing was changed.')
    }
    log({ ok: true, source, fieldCount: saved.schema.fields.length, requestLen: request.length })
    return { ok: true, app: saved.app }
  }
}
