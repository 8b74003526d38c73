/** A window's requests to the local CRM: its contacts, a change from a form, and a list from plain words. */
import type { Outcome } from '../../../../types'
import type { GenerationEngines } from '../../../apps/generation/generationEngines'
import { textForm } from '../../../apps/screen/rawValues'
import { answerOrRefuse, refuse } from '../../../base/answers'
import { type Fields, oneOf, recordOf } from '../../../base/json/fields'
import { extractExperienceJson } from '../../../base/json/modelReply'
import { capitalizeLabel } from '../../../base/text/capitalizeLabel'
import { lineStart } from '../../../base/text/plainText'
import type { LogTelemetry } from '../../../telemetry/logTelemetry'
import { topTags } from '../contactFields'
import { keywordView, LONGEST_REQUEST } from '../lists/keywordView'
import { saveNewList } from '../lists/listFiles'
import { contactMatchesFilter, normalizeView } from '../lists/savedList'
import { buildViewPrompt } from '../prompts'
import { CANONICAL_STATUSES, type StatusList } from '../statuses'
import { type CrmEngineNeeds, createCrmEngine, NO_CRM } from './crmEngine'
import { type CrmSearch, resolveCrmLocation } from './crmLocation'

const CRM_MUTATE_OPS = ['add', 'update', 'log'] as const
const FLAGS = ['email', 'phone', 'company', 'title', 'deal', 'status', 'source', 'notes', 'tags']
const LIST_TURN = { timeoutMs: 45_000, budgetUsd: '0.10' }

export interface LocalCrmNeeds extends CrmSearch, CrmEngineNeeds {
  runAppGenerationTurn: GenerationEngines['runAppGenerationTurn']
  logTelemetry: LogTelemetry
}

export type LocalCrm = ReturnType<typeof createLocalCrm>

export function createLocalCrm(needs: LocalCrmNeeds) {
  const { crmSpawn, loadLocalCrmSnapshot } = createCrmEngine(needs)
  const resolveLocalCrm = (projectPath: unknown) => resolveCrmLocation(projectPath, needs)

  async function mutate(change: Fields) {
    const op = oneOf(CRM_MUTATE_OPS, change.op)
    if (!op) return refuse(`unknown crm op: ${textForm(change.op)}`)
    const args = buildCrmArgs(op, change)
    if (!args) return refuse('missing required fields for this action')
    const crm = await resolveLocalCrm(change.projectPath)
    if (!crm) return refuse(NO_CRM)
    const { ok, stdout, reason } = await crmSpawn(crm, args)
    return ok ? { ok, op, output: stdout.slice(0, 2000) } : refuse(reason)
  }

  async function makeView(wanted: Fields) {
    const startedAt = Date.now()
    const request = lineStart(wanted.request, LONGEST_REQUEST)
    if (!request) return refuse('Say what the list should hold.')
    const crm = await resolveLocalCrm(wanted.projectPath)
    if (!crm) return refuse(`${capitalizeLabel(NO_CRM)}.`)

    const snapshot = await loadLocalCrmSnapshot(crm)
    const contacts = snapshot.ok ? snapshot.contacts : null
    const statuses = (snapshot.ok && snapshot.statuses) || CANONICAL_STATUSES
    const known = { statuses, tags: topTags(contacts ?? []) }
    const fromModel =
      wanted.useAi === false ? null : await askModel(buildViewPrompt(request, known), statuses)
    const view = fromModel ?? keywordView(request, known)
    if (!view) return refuse("Couldn't turn that into a list. Try naming a status, a tag, or a company.")

    const slug = await saveNewList(crm.viewsDir, view)
    const source = fromModel ? 'ai' : 'keywords'
    const matching = contacts?.filter(contact =>
      contactMatchesFilter(view.filter, contact, Date.now(), statuses),
    )
    const count = matching?.length ?? null
    needs.logTelemetry('crm_make_view', { source, count, durationMs: Date.now() - startedAt })
    return { ok: true, slug, name: view.name, view, source, count } as const
  }

  async function askModel(prompt: string, statuses: StatusList) {
    // If the model fails, keywords are used instead.
    const turn = await needs.runAppGenerationTurn(prompt, LIST_TURN).catch(() => undefined)
    return turn?.ok ? normalizeView(extractExperienceJson(turn.text), statuses) : null
  }

  return {
    read: async (projectPath?: string) => loadLocalCrmSnapshot(await resolveLocalCrm(projectPath)),
    mutate: (change: unknown) => answerBriefly(() => mutate(recordOf(change))),
    makeView: (wanted: unknown) => answerBriefly(() => makeView(recordOf(wanted))),
  }
}

/** Null if a required field is missing, or if an update would change nothing. */
function buildCrmArgs(op: (typeof CRM_MUTATE_OPS)[number], change: Fields): string[] | null {
  const value = (name: string) => textForm(recordOf(change.values)[name]).trim()
  const identifier = textForm(change.identifier).trim() || value('identifier')
  const words = {
    add: [value('name')],
    update: [identifier],
    log: [identifier, value('type') || 'note', value('summary')],
  }[op]
  const flags = op === 'log' ? [] : FLAGS.filter(value).flatMap(name => [`--${name}`, value(name)])
  if (words.includes('') || (op === 'update' && flags.length === 0)) return null
  // The engine would read it as an option, and `--help` even ends successfully.
  if (words.some(word => word.startsWith('-')))
    throw new Error('A name or a summary cannot begin with a dash.')
  return [op, ...words, ...flags]
}

async function answerBriefly<Answer extends Outcome>(work: () => Promise<Answer>) {
  const answer = await answerOrRefuse(work)
  return answer.ok ? answer : refuse(answer.error.slice(0, 300))
}
