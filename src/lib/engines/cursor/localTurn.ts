/** A turn of Cursor's agent on this computer. Its meter is completed once: as finished, failed or stopped. */
import { statusOfError } from '../../backend/apiCallTelemetry'
import { friendlyCreditError } from '../../backend/failureWording'
import { ignoreFailure } from '../../base/async/outcomes'
import { messageOf } from '../../base/errors'
import { type Fields, firstText, recordOf, textOf } from '../../base/json/fields'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { MeteredRun, RunEnd } from '../../cloudEngine/credits/creditMeters'
import { cursorIntentNeedsNuvroCli } from '../../productCli/cursorReadiness'
import { AGENT_NOT_TRUSTED } from '../../security/folderTrust/folderTrust'
import { buildCursorNuvroPrompt } from './context/preamble'
import type { ToolContext, ToolContexts } from './context/toolContext'
import type { CursorNeeds } from './cursor'
import type { CursorTurn } from './cursorTurn'
import { cursorNuvroToolIntent, type ToolIntent } from './intent/toolIntent'
import { cursorRunStartOf, startCursorLocalWorkerRun } from './localRuns'
import { cursorModelSelection } from './presets'
import {
  assertCursorSdkRuntime,
  buildLocalCursorAgentCreateOptions,
  type CursorAgent,
  type CursorAgentRun,
  friendlyCursorSdkStartupMessage,
  isCursorSdkStartupError,
  localCursorSendOptions,
} from './sdk/cursorSdk'
import { fakeCursorSdkMode } from './sdk/fakeAgent'
import { createRunEvents } from './sdk/runEvents'

const NO_CREDENTIAL =
  'Nuvro Code Fast needs a backend Cursor credential. Set CURSOR_DESKTOP_API_KEY or CURSOR_API_KEY on didizid-evudiva.'

export async function runLocalCursorTurn(
  needs: CursorNeeds,
  toolContexts: ToolContexts,
  turn: CursorTurn,
): Promise<void> {
  const { start, reply, config, model, running, startedAt, isOver } = turn
  const { requestId } = reply
  const events = createRunEvents()
  let meter: Promise<MeteredRun | null> | undefined
  let agent: CursorAgent | undefined
  let run: CursorAgentRun | undefined

  function completeMeter(end: Pick<RunEnd, 'status'> & Partial<RunEnd>): void {
    const { toolCount: toolCalls, text } = events.soFar()
    const usual = { requestId, durationMs: Date.now() - startedAt, toolCalls, outputChars: text.length }
    void needs.meters.completeCursorCreditMeter(meter, { ...usual, ...end })
  }

  /** Called again for what began after a stop. */
  function cancel(): void {
    void ignoreFailure(() => run?.cancel())
    run = undefined
    closeAgent()
  }

  function closeAgent(): void {
    void ignoreFailure(() => agent?.close())
    agent = undefined
  }

  running.cancel = cancel
  running.reportStopped = () => completeMeter({ status: 'aborted', outputChars: 0, error: 'stopped by user' })

  try {
    if (!(await needs.hasQuietGit(turn.cwd))) return reply.fail(AGENT_NOT_TRUSTED)
    const words = sanitizeJsonText(start.userMessage || start.message)
    const intent = cursorNuvroToolIntent(words, config)
    const google = await needs.neighbours.google.googleContextForSender(reply.page, start.projectId)
    const context = await toolContexts.loadFor(google, turn.cwd, intent)
    const prompt = buildCursorNuvroPrompt(turn.message, {
      skillSearch: intent.skills ? needs.nuvroCli.buildCursorCliHints().skillSearch : undefined,
      words,
      intent,
      context,
      displayHomePath: needs.nuvroCli.displayHomePath,
    })
    const Agent = await needs.loadCursorSdkAgentConstructor()
    if (isOver()) return

    const handedOut = startCursorLocalWorkerRun(needs, turn, prompt)
    meter = handedOut.catch(cursorRunStartOf)
    const claim = (await handedOut).claimed_run ?? {}
    const { apiKey, cwd, facts } = await readClaim(needs, claim, turn.cwd)
    if (isOver()) return

    const name = `Nuvro Code ${model}`
    agent = await Agent.create(
      buildLocalCursorAgentCreateOptions({ apiKey, model: cursorModelSelection(model), cwd, name }),
    )
    assertCursorSdkRuntime(agent.agentId, 'tarquen:cursor-chat-start')
    if (isOver()) return
    run = await agent.send(textOf(claim.message) || prompt, localCursorSendOptions())
    if (isOver()) return

    const session_id = run.agentId
    const cli = cliFacts(needs, intent)
    reply.tell({
      type: 'system_init',
      session_id,
      model,
      cwd,
      ...facts,
      ...cli,
      ...contextFacts(context, intent),
    })
    if (cli.nuvro_cli_install_hint) reply.tell({ status: cli.nuvro_cli_install_hint })
    for await (const event of run.stream()) {
      if (isOver()) return
      for (const translated of events.translate(event)) reply.tell(translated)
    }
    if (isOver()) return
    const { id = '', status, result, error, durationMs = Date.now() - startedAt } = await run.wait()
    if (isOver()) return

    const { toolCount, text } = events.soFar()
    const output = result || text
    // An empty reply would hide why there is none.
    if (!output && error) throw new Error(error.message)
    completeMeter({ status: status ?? 'finished', durationMs, outputChars: output.length })
    reply.tell({ type: 'result', result: output, duration_ms: durationMs, session_id })
    if (error) reply.tell({ type: 'result', result: failureLine(error), is_error: true })
    reply.end({
      ok: status === 'finished',
      model,
      toolCount,
      cursor_run_status: status ?? 'unknown',
      cursor_run_id: id,
    })
  } catch (error) {
    if (isOver()) return
    const line = failureLine(error)
    completeMeter({ status: 'error', error: line })
    reply.fail(line, { cursor_startup_failed: isCursorSdkStartupError(error) })
  } finally {
    if (isOver()) cancel()
    else closeAgent()
  }
}

/** The backend may name another folder, but only an approved one whose git runs no foreign programs. */
async function readClaim(
  { env, chatFolder, hasQuietGit, localEnvValueAsync }: CursorNeeds,
  claim: Fields,
  ownFolder: string,
) {
  const claimedKey = firstText(claim, ['cursor_api_key', 'cursorApiKey']).trim()
  const apiKey = claimedKey || (await localEnvValueAsync('CURSOR_API_KEY')).trim()
  if (!apiKey && !fakeCursorSdkMode(env)) throw new Error(NO_CREDENTIAL)
  const folder = await chatFolder(textOf(claim.workspace_path) || ownFolder)
  return {
    apiKey,
    cwd: folder !== null && (await hasQuietGit(folder)) ? folder : ownFolder,
    facts: {
      sdk_runtime: 'local',
      composer_lane: 'sdk_local_composer_2_5',
      execution_target: textOf(claim.execution_target) || 'desktop_direct',
      cursor_auth_source: claimedKey ? 'backend' : apiKey ? 'local_env' : 'missing',
    },
  }
}

/** From what is known already: a turn never waits for the tool to be checked. */
function cliFacts({ nuvroCli }: CursorNeeds, intent: ToolIntent) {
  const readiness = cursorIntentNeedsNuvroCli(intent) ? nuvroCli.peekNuvroCliReadiness() : null
  const command = readiness?.ok === false ? readiness.installCommand : ''
  return {
    nuvro_cli_ready: readiness?.ok === true,
    nuvro_cli_install_command: command,
    nuvro_cli_install_hint: command && `Install the Nuvro CLI for faster searches on this Mac: ${command}`,
  }
}

const contextFacts = ({ skills, connectedIntegrations, calendar }: ToolContext, intent: ToolIntent) => ({
  skills: skills.names,
  skillInventoryPath: skills.inventoryPath,
  skillCompactInventoryPath: skills.compactInventoryPath,
  skillManifestCount: skills.manifests.length,
  skillRootCount: skills.metadata.rootCount,
  skillRawManifestCount: skills.metadata.rawManifestCount,
  skillSymlinkAwareRawManifestCount: skills.metadata.symlinkAwareRawManifestCount,
  skillDuplicateSourceCount: skills.metadata.duplicateSourceSkillCount,
  skillDescriptionCount: skills.manifests.filter(({ description }) => description).length,
  connectedIntegrations,
  calendarIntent: Boolean(intent.calendar),
  calendarSnapshotLoaded: calendar.loaded,
  calendarContextEvents: calendar.events.length,
  calendarEventsTotal: calendar.total,
})

function failureLine(error: unknown): string {
  if (isCursorSdkStartupError(error)) return friendlyCursorSdkStartupMessage(error)
  const isOutOfCredits =
    recordOf(recordOf(error).detail).error === 'nuvro2_daily_credit_limit_exceeded' ||
    statusOfError(error) === 402 ||
    /insufficient_credits/i.test(messageOf(error))
  return isOutOfCredits ? friendlyCreditError(error, 'Nuvro Code') : `Nuvro Code error: ${messageOf(error)}`
}
