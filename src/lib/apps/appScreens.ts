/** The list of apps, and the screen of an app, of a document, or of a chart requested in words. */
import { readFile, stat } from 'node:fs/promises'
import type { AppDescriptor, AppScreenAnswer } from '../../types'
import { refuse } from '../base/answers'
import { messageOf } from '../base/errors'
import { textOf } from '../base/json/fields'
import { extractExperienceJson } from '../base/json/modelReply'
import { documentText } from '../docs/documentText'
import type { LogTelemetry } from '../telemetry/logTelemetry'
import { byName, cleanSlug, loadAppCatalog, loadAppExperience } from './appCatalog'
import type { GenerationEngines } from './generation/generationEngines'
import { LONGEST_REQUEST } from './longestRequest'
import type { AppDataSource } from './neighbours'
import { markdownToExperience } from './screen/markdownToExperience'
import { normalizeExperience } from './screen/normalizeExperience'

const LARGEST_DOCUMENT = 2_000_000

export interface AppScreensNeeds {
  packRoot: string
  logTelemetry: LogTelemetry
  safeProjectPathAsync: (path: string) => Promise<string | null>
  isPathReadableAsync: (path: string) => Promise<boolean>
  runAppGenerationTurn: GenerationEngines['runAppGenerationTurn']
  listLocalApps: (projectPath: string) => Promise<AppDescriptor[]>
  sourceOf: (connector: string) => AppDataSource
}

export type AppScreens = ReturnType<typeof createAppScreens>

export function createAppScreens(needs: AppScreensNeeds) {
  const { packRoot, logTelemetry, sourceOf } = needs

  const findApp = async (slug: string) => (await loadAppCatalog(packRoot)).find(app => app.slug === slug)

  async function listApps(projectPath?: string): Promise<AppDescriptor[]> {
    const project = projectPath && (await needs.safeProjectPathAsync(projectPath))
    const built = project ? await needs.listLocalApps(project) : []
    const packed = (await loadAppCatalog(packRoot)).filter(app => app.render !== 'local')
    return [...packed, ...built].sort(byName)
  }

  async function appExperience(slug: unknown, projectPath?: string): Promise<AppScreenAnswer> {
    const [app, seed] = await Promise.all([findApp(cleanSlug(slug)), loadAppExperience(packRoot, slug)])
    return app?.connector
      ? sourceOf(app.connector).liveScreen(app.connector, seed, projectPath)
      : { ok: true, experience: seed }
  }

  async function buildDocAppExperience(docPath: string): Promise<AppScreenAnswer> {
    if (!docPath) throw new Error('invalid docPath')
    if (!(await needs.isPathReadableAsync(docPath))) throw new Error('path not allowed')
    const startedAt = Date.now()
    const log = (facts: object) =>
      logTelemetry('app_experience_doc', { ...facts, durationMs: Date.now() - startedAt })
    try {
      const file = await stat(docPath)
      if (!file.isFile()) throw new Error('not a file')
      if (file.size > LARGEST_DOCUMENT) throw new Error('doc too large')
      const experience = markdownToExperience(documentText(await readFile(docPath)).content)
      log({ ok: true, blocks: experience?.entry.length ?? 0 })
      return { ok: true, experience, source: 'doc' }
    } catch (error) {
      log({ ok: false, error: messageOf(error).slice(0, 200) })
      throw error
    }
  }

  async function generateAppExperience(wanted: { slug: unknown; request: unknown; projectPath?: string }) {
    const startedAt = Date.now()
    const slug = cleanSlug(wanted.slug)
    const request = textOf(wanted.request).slice(0, LONGEST_REQUEST).trim()
    if (!slug || !request) return refuse('Tell me what to chart.')
    const { name = slug, connector = null } = (await findApp(slug)) ?? {}
    const data = connector && (await sourceOf(connector).appPromptContext(connector, wanted.projectPath))
    const turn = await needs.runAppGenerationTurn(
      chartPrompt(name, request, data || 'No structured data available for this app.'),
    )
    if (!turn.ok)
      return refuse(turn.timedOut ? 'The agent took too long — try a simpler request.' : turn.error)
    const experience = normalizeExperience(extractExperienceJson(turn.text))
    if (!experience) return refuse("The agent didn't return a chart I could render. Try rephrasing.")
    logTelemetry('app_generate_experience', {
      slug,
      connector,
      requestLen: request.length,
      blocks: experience.entry.length,
      durationMs: Date.now() - startedAt,
    })
    return { ok: true, experience }
  }

  return { listApps, appExperience, buildDocAppExperience, generateAppExperience }
}

const chartPrompt = (appName: string, request: string, data: string) =>
  `You generate a data visualization for the "${appName}" app inside Nuvro. The user asked: "${request}".

REAL DATA (use these numbers — do not invent values; if the data cannot answer the request, return a single note block saying so):
${data}

Respond with ONLY a JSON object (no prose, no markdown fences) of shape {"entry":[ ...blocks ]}. Allowed blocks:
- {"type":"chart","kind":"bar"|"line"|"area"|"donut","title":str,"caption":str,"unit":str,"series":[{"name":str,"color":"#hex","points":[{"label":str,"value":number}]}]}
- {"type":"gauge","label":str,"value":number,"max":number,"caption":str}
- {"type":"stat","label":str,"value":str}
- {"type":"note","text":str,"tone":"default"|"success"|"warn"}
Pick the chart kind that best fits the request. Keep it to 1-3 blocks, a short title and a one-line caption. Colors are optional hex strings.`
