/**
 * Chats on agents that speak the Agent Client Protocol. A chat keeps its helper from turn to turn. A stop never waits
 * for the agent: it gives the chat back and ends the helper, and the next message loads the session into a new one.
 */
import type { AcpChatStartPayload, ClaudeAccountProfile, SystemInitEvent, TarquenEvent } from '../../../types'
import type { RequestRegistry } from '../../application/requests/requestRegistry'
import type { RunningWork } from '../../application/requests/runningWork'
import { isSwitchedOn } from '../../application/settings'
import { MINUTE_MS } from '../../base/durations'
import { finiteNumber, trimmedTextOf } from '../../base/json/fields'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { Chat } from '../../chat/chat'
import type { EngineLane } from '../../chat/lane'
import { SESSION_LOST } from '../../chat/sharedTexts'
import { type TurnReply, untilItWorksOn } from '../../chat/turnReply'
import {
  AGENT_NOT_TRUSTED,
  ENV_FILE_NOT_TRUSTED,
  type FolderTrust,
} from '../../security/folderTrust/folderTrust'
import type { Page } from '../../security/pages'
import { withNuvroBrowserPreference } from '../browserPreference'
import { type ChatFolder, UNAPPROVED_FOLDER } from '../chatFolder'
import type { EngineAccounts } from '../engineAccounts'
import { errorDetailOf } from '../localEngineError'
import { isCrash } from './acpClient'
import { cutShortLine, formatAcpRuntimeError, isPromptTimeout } from './acpFailures'
import { acpProcessKey, CLAUDE_ACP, engineSettingsOf, type TurnSettings } from './acpTurn'
import { pinnedAdapterVersion } from './claude/adapterVersions'
import { cloudBinding, cloudScratchDir } from './cloudProject'
import { isSteeredByEnvFile } from './envFiles'
import type { Helper, HelperSession } from './helpers/helperPool'
import { createHelperLaunch, heedsTrust, type Launch, type LaunchNeeds } from './helpers/launchHelper'
import { createPhases } from './phases'
import type { ResolvedEngine } from './registry/engineCommand'
import { SUPPORT_LEVELS } from './registry/engineTable'
import type { RunnableEngines } from './registry/runnableEngines'

/** Counts silence only: a turn that reports work is never cut off. */
const ACP_TURN_TIMEOUT_MS = 10 * MINUTE_MS
const SLOW_REPLY_MS = 30_000
const SLOW_REPLY = 'Claude is taking longer than expected. You can stop and switch models, or keep waiting.'

export interface AcpLaneNeeds extends LaunchNeeds {
  folderTrust: Pick<FolderTrust, 'isTrusted' | 'suitsAnyAgent' | 'mayFollowEnvFile'>
  env: NodeJS.ProcessEnv
  chat: Pick<Chat, 'replyTo' | 'markTurnStart'>
  requests: Pick<RequestRegistry, 'abortedRequests'>
  runningWork: Pick<RunningWork, 'enter'>
  chatFolder: ChatFolder
  claudeAccounts: Pick<EngineAccounts<ClaudeAccountProfile>, 'accountEnv' | 'activeProfile'>
  /** The signed-in person, as `accountOwner` names them. */
  whoIsIn: () => Promise<string>
  runnable: Pick<RunnableEngines, 'resolveAcpRuntimeEngineCommand'>
}

interface Turn {
  reply: TurnReply
  stopper: AbortController
  /** Set once the turn has claimed the chat's helper. */
  engineId?: string
  helper?: Helper
  wasPrompted?: boolean
}

export function createAcpLane(needs: AcpLaneNeeds) {
  const { env, logTelemetry, chat, requests, pool, neighbours } = needs
  const launchHelper = createHelperLaunch(needs)
  const timeoutMs = Math.max(finiteNumber(env.TARQUEN_ACP_TURN_TIMEOUT_MS) ?? 0, 0) || ACP_TURN_TIMEOUT_MS
  const turns = new Map<string, Turn>()

  async function startAcpChat(start: AcpChatStartPayload, page: Page): Promise<void> {
    const { requestId } = start
    const address = { page, requestId, threadId: start.threadId || 'default' }
    const reply = untilItWorksOn(chat.replyTo(address, trimmedTextOf(start.engineId) || 'acp'))
    const turn: Turn = { reply, stopper: new AbortController() }
    turns.set(requestId, turn)
    try {
      await answer(turn, start)
    } finally {
      turns.delete(requestId)
      requests.abortedRequests.delete(requestId)
    }
  }

  async function answer(turn: Turn, start: AcpChatStartPayload): Promise<void> {
    const { reply } = turn
    const { requestId, threadId } = reply
    const named = trimmedTextOf(start.engineId)
    const resolved = await needs.runnable.resolveAcpRuntimeEngineCommand(named, trimmedTextOf(start.cwd))
    const engineId = resolved?.engine.id ?? (named || 'acp')
    const binding = engineId === CLAUDE_ACP ? cloudBinding(start.cloud) : undefined
    const cloud = binding && { ...binding, owner: await needs.whoIsIn() }
    const cwd = await (cloud
      ? cloudScratchDir(needs.userDataFolder, cloud.workspaceId)
      : needs.chatFolder(start.cwd, turn.reply.page))
    if (cwd === null) return reply.fail(UNAPPROVED_FOLDER)
    const own = await engineSettingsOf(engineId, start, {
      env,
      activeProfile: needs.claudeAccounts.activeProfile,
    })
    const isKnown = resolved?.engine.supportLevel !== SUPPORT_LEVELS.registryCandidate
    if (!isKnown && !(await needs.folderTrust.suitsAnyAgent(cwd))) return reply.fail(AGENT_NOT_TRUSTED)
    const isSteered = resolved !== null && (await isSteeredByEnvFile(resolved.engine.registryId, cwd))
    if (isSteered && !(await needs.folderTrust.mayFollowEnvFile(cwd, reply.page)))
      return reply.fail(ENV_FILE_NOT_TRUSTED)
    // The stop may have come before this lane was loaded.
    if (requests.abortedRequests.has(requestId)) return reply.stopped()

    const settings: TurnSettings = {
      engineId,
      threadId,
      cwd,
      cloud,
      resume: start.resume || null,
      needsSession: start.needsSession,
      ...own,
    }
    const message = sanitizeJsonText(start.message)
    chat.markTurnStart(requestId, {
      backend: engineId,
      threadId,
      messageLen: message.length,
      resumed: settings.resume !== null,
      acp: true,
      lane: own.lane,
      requestedModel: own.model,
      ...(cloud && { cloud: true }),
      ...(own.claude && { claudeProfileId: own.claude.profile.id }),
    })

    const facts = { acp: true, engine: engineId }
    if (!resolved) return reply.fail(`Unknown ACP engine: ${named || 'missing'}`, facts)
    if ([...turns.values()].some(other => other.engineId === engineId && other.reply.threadId === threadId))
      return reply.fail(`${resolved.engine.label} is already running a turn`, { busy: true })
    turn.engineId = engineId

    try {
      await converse(turn, resolved, settings, message)
    } catch (error) {
      const { helper, wasPrompted, stopper } = turn
      if (stopper.signal.aborted) return
      // A silent helper still holds the old turn.
      if (helper && isPromptTimeout(error)) pool.stop(helper, 'prompt_timeout')
      else if (helper) pool.rest(helper)
      if (wasPrompted && isCrash(error)) return reply.fail(error.message, { exitCode: error.exitCode })
      const line = formatAcpRuntimeError(resolved.engine, error, { wasPrompted })
      reply.fail(line, { ...facts, errorDetail: errorDetailOf(error) })
    }
  }

  async function converse(
    turn: Turn,
    { engine, command }: ResolvedEngine,
    settings: TurnSettings,
    message: string,
  ) {
    const { reply } = turn
    const { signal } = turn.stopper
    const { cloud, claude, engineId } = settings
    if (engine.supportLevel === SUPPORT_LEVELS.deferred)
      throw new Error(`${engine.label} ACP support is deferred: ${engine.standardAction}`)
    if (!command) throw new Error(`${engine.label} has no runnable ACP command`)

    if (claude && pinnedAdapterVersion(command.args)) void needs.adapterVersions.refreshLatestAdapterVersion()
    const waking = cloud && neighbours.cloudComputer.wakeComputer(cloud, reply)
    const { measure, reached } = createPhases(logTelemetry, reply.requestId, engineId)
    function onSpawn(helper: Helper) {
      turn.helper = helper
    }
    const reused = await reusableHelper(settings)
    const helper = reused ?? (await replaceHelper({ ...settings, engine, command, measure, signal, onSpawn }))
    signal.throwIfAborted()
    turn.helper = helper
    pool.noteTurn(helper)

    const { agent, session } = helper
    if (settings.needsSession && session.id !== settings.resume) {
      pool.rest(helper)
      return reply.fail(SESSION_LOST, { acp: true, engine: engineId })
    }
    const readyAt = Date.now()
    const ready = readinessOf(settings, session, reused !== undefined)
    logTelemetry('acp_session_ready', { requestId: reply.requestId, backend: engineId, ...ready })
    reply.tell({ ...systemInit(settings, session), ...ready, provider: engine.provider })

    const woken = await waking
    signal.throwIfAborted()
    if (woken && !woken.ok) {
      pool.rest(helper)
      return reply.fail(woken.error ?? 'The cloud computer did not wake.', { acp: true, engine: engineId })
    }

    const slowNotice = claude && setTimeout(reply.tell, SLOW_REPLY_MS, { status: SLOW_REPLY })
    const awaited = new Set(['first_activity', 'first_text'])
    function tell(event: TarquenEvent): void {
      if (awaited.delete('first_activity')) {
        clearTimeout(slowNotice)
        reached('first_activity', readyAt)
      }
      if (event.type === 'text_delta' && awaited.delete('first_text')) reached('first_text', readyAt)
      reply.tell(event)
    }

    // A resumed session has read the note.
    const isNews = session.hasBrowserTools && session.id !== settings.resume
    const words = isNews ? withNuvroBrowserPreference(message) : message
    const text = cloud ? neighbours.cloudComputer.withCloudNote(words) : words
    turn.wasPrompted = true
    session.hasHeard = true
    const { stopReason, usage } = await measure('prompt', () =>
      agent.prompt({ sessionId: session.id, text, timeoutMs, idle: true, tell }),
    ).finally(() => clearTimeout(slowNotice))

    const facts = { acp: true, engine: engineId, stopReason, usage }
    const cutShort = cutShortLine(engine, stopReason)
    if (cutShort) reply.fail(cutShort, facts)
    else {
      reply.tell({ type: 'result', result: '', session_id: session.id })
      reply.end({ ok: true, ...facts })
    }
    if (isSwitchedOn(env.TARQUEN_ACP_EXIT_AFTER_TURN)) pool.stop(helper)
    else pool.rest(helper)
  }

  /**
   * A desk begins new conversations under the same id: the helper of the one before knows too much. One from before the
   * person trusted the folder knows too little, and one from before they refused it would run what came with it.
   */
  async function reusableHelper(settings: TurnSettings) {
    const { cwd, cloud, engineId } = settings
    const isTrusted = cloud !== undefined || (await needs.folderTrust.isTrusted(cwd))
    const isHeeded = await heedsTrust(engineId, cwd)
    const programsLeftOut = needs.programs.programsLeftOut(cwd)
    const key = acpProcessKey(settings)
    const goesOn = ({ id, hasHeard }: HelperSession) => !hasHeard || id === settings.resume
    return pool
      .all()
      .find(
        (helper): helper is Required<Helper> =>
          helper.key === key &&
          helper.cwd === cwd &&
          helper.programsLeftOut === programsLeftOut &&
          (helper.isTrusted === isTrusted || !isHeeded) &&
          !!helper.session &&
          goesOn(helper.session),
      )
  }

  async function replaceHelper(launch: Launch) {
    for (const old of pool.all())
      if (old.engineId === launch.engineId && old.threadId === launch.threadId) pool.stop(old)
    await pool.exitWait(launch.threadId)
    return launchHelper(launch)
  }

  function stop(requestId: string): void {
    const turn = turns.get(requestId)
    if (!turn) return
    turns.delete(requestId)
    turn.stopper.abort()
    turn.reply.stopped()
    if (turn.helper) pool.stop(turn.helper, turn.helper.session ? 'stop' : 'stop_during_start')
  }

  needs.runningWork.enter('acp', {
    serves: requestId => turns.has(requestId),
    end() {
      for (const { stopper } of turns.values()) stopper.abort()
      for (const helper of pool.all()) pool.stop(helper)
    },
  })

  return {
    lane: { name: 'acp', starts: { startAcpChat }, stop } satisfies EngineLane,

    /** The person's account with this engine has changed. */
    stopHelpersOf(engineId: string): void {
      for (const helper of pool.all()) if (helper.engineId === engineId) pool.stop(helper)
    },
  }
}

const readinessOf = ({ lane, model }: TurnSettings, session: HelperSession, processReused: boolean) => ({
  lane,
  processReused,
  requestedModel: model,
  confirmedModel: session.confirmedModel,
  confirmedModelValue: session.confirmedModelValue,
})

const systemInit = (
  { engineId, cwd, model, cloud, claude }: TurnSettings,
  session: HelperSession,
): SystemInitEvent => ({
  type: 'system_init',
  session_id: session.id,
  model: model ?? session.confirmedModel ?? engineId,
  cwd,
  acp: true,
  ...(cloud && { cloud: true }),
  ...(claude && {
    ...(model && { claudeModel: model }),
    claudeEffort: claude.effort,
    claudeProfileId: claude.profile.id,
    claudeAccountLabel: claude.profile.label,
    claudeConfigDir: claude.profile.claudeConfigDir,
  }),
})
