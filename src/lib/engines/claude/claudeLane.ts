/**
 * Chats on the Claude Code that is installed on this computer. A turn gets a process of its own, or, where that is
 * switched on, the one that its chat keeps warm.
 */
import type { ClaudeAccountProfile, LocalChatStartPayload, Result } from '../../../types'
import type { RequestRegistry } from '../../application/requests/requestRegistry'
import type { RunningWork } from '../../application/requests/runningWork'
import { isSwitchedOn } from '../../application/settings'
import { trimmedTextOf } from '../../base/json/fields'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { Chat } from '../../chat/chat'
import type { EngineLane } from '../../chat/lane'
import { isReceiptActionSelfTest } from '../../chat/receiptActionSelfTest'
import { SESSION_LOST } from '../../chat/sharedTexts'
import { inParagraphs, type TurnReply, untilItWorksOn } from '../../chat/turnReply'
import type { FolderTrust } from '../../security/folderTrust/folderTrust'
import type { Page } from '../../security/pages'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { withNuvroBrowserPreference } from '../browserPreference'
import { type ChatFolder, UNAPPROVED_FOLDER } from '../chatFolder'
import type { EngineAccounts } from '../engineAccounts'
import type { EnginePrograms } from '../engineProgram'
import type { EngineSearch } from '../findEngine'
import { formatLocalEngineError } from '../localEngineError'
import { localEngineWorkspaceIssueAsync } from '../localWorkspace'
import type { EngineNeighbours } from '../neighbours'
import { withOpenDocContext } from '../openDocContext'
import {
  browserToolArguments,
  type ClaudeSession,
  oneShotArguments,
  readOnlyArguments,
  warmArguments,
} from './claudeArguments'
import type { ClaudeEnvironment } from './claudeEnvironment'
import { startFailure } from './claudeFailures'
import { normalizeChatModel } from './claudeModels'
import { createClaudeOneShot } from './claudeOneShot'
import { readForeignFolder } from './foreignFolder'
import { createWarmClaude, type WarmSettings } from './warmClaude'

const ALREADY_ANSWERING = 'Local Claude is already running a turn.'

export interface ClaudeLaneNeeds {
  env: NodeJS.ProcessEnv
  logTelemetry: LogTelemetry
  chat: Pick<Chat, 'replyTo' | 'markTurnStart'>
  requests: Pick<RequestRegistry, 'abortedRequests' | 'trackActiveRequest' | 'clearActiveRequest'>
  runningWork: Pick<RunningWork, 'enter'>
  programs: Pick<EnginePrograms, 'start' | 'programsLeftOut'>
  search: Pick<EngineSearch, 'findClaudeBinaryAsync'>
  accounts: Pick<EngineAccounts<ClaudeAccountProfile>, 'activeProfile'>
  environment: Pick<ClaudeEnvironment, 'claudeProcessEnv'>
  chatFolder: ChatFolder
  folderTrust: Pick<FolderTrust, 'isTrusted'>
  projectPaths: { safeProjectPathAsync(path: unknown): Promise<string | null> }
  neighbours: EngineNeighbours
}

/** A turn whose settings are known, and that is on record. */
interface ClaudeTurn {
  reply: TurnReply
  message: string
  profile: ClaudeAccountProfile
  settings: WarmSettings
  needsSession?: boolean
}

export type ClaudeLane = ReturnType<typeof createClaudeLane>

export function createClaudeLane(needs: ClaudeLaneNeeds) {
  const { env, logTelemetry, chat, requests, search, accounts, environment, neighbours } = needs
  const { chatFolder, folderTrust, programs, projectPaths } = needs
  const isWarmOn = isSwitchedOn(env.TARQUEN_WARM_LOCAL)
  const runOnce = createClaudeOneShot(needs)
  const warm = createWarmClaude(needs)

  const settingsIn = async (cwd: string) => ({
    cwd,
    isTrusted: await folderTrust.isTrusted(cwd),
    programsLeftOut: programs.programsLeftOut(cwd),
  })

  /** What every process needs that may change files. */
  async function launchFor(profile: ClaudeAccountProfile, settings: WarmSettings, browserTools: string[]) {
    const session: ClaudeSession = {
      ...settings,
      persona: await neighbours.apps.activePersona(),
      foreignFolder: settings.isTrusted ? null : await readForeignFolder(settings.cwd),
      browserTools,
    }
    const [command, processEnv] = await programFor(profile)
    return { command, env: processEnv, session }
  }

  const programFor = (profile: ClaudeAccountProfile) =>
    Promise.all([search.findClaudeBinaryAsync(), environment.claudeProcessEnv(profile)])

  /** Without the browser beside the chat Claude still does the rest. */
  const browserToolsFor = (threadId: string, folder: string): Promise<string[]> =>
    neighbours.browser
      .agentBrowserMcpServers({ threadId, folder, engine: 'claude' })
      .then(browserToolArguments, () => [])

  /** A resumed session has read the note. */
  const withBrowserNote = (message: string, { browserTools, resume }: ClaudeSession) =>
    browserTools.length > 0 && !resume ? withNuvroBrowserPreference(message) : message

  async function startLocalChat(start: LocalChatStartPayload, page: Page): Promise<void> {
    const { requestId } = start
    const threadId = start.threadId || 'default'
    const reply = inParagraphs(untilItWorksOn(chat.replyTo({ page, requestId, threadId }, 'claude')))
    const cwd = await chatFolder(start.cwd, page)
    if (cwd === null) return reply.fail(UNAPPROVED_FOLDER)

    const openDoc = sanitizeJsonText(start.openDocPath)
    const isReadOnly = start.readOnly === true
    const message = withOpenDocContext(sanitizeJsonText(start.message), openDoc, { canEdit: !isReadOnly })
    const resume = sanitizeClaudeResume(start.resume)
    const profile = await accounts.activeProfile()
    const model = normalizeChatModel(start.model) ?? normalizeChatModel(env.TARQUEN_CHAT_MODEL)
    chat.markTurnStart(requestId, {
      backend: 'claude',
      threadId,
      messageLen: message.length,
      resumed: resume !== null,
      claudeProfileId: profile.id,
      hasOpenDoc: openDoc.trim() !== '',
    })

    const issue = await localEngineWorkspaceIssueAsync('claude', cwd, message)
    if (issue) return reply.fail(issue, { workspace: cwd })

    const settings = { ...(await settingsIn(cwd)), resume, profileId: profile.id, model }
    const turn = { reply, message, profile, settings, needsSession: start.needsSession }
    await begin(turn, isReadOnly ? startReadOnly : undefined)
  }

  async function begin(turn: ClaudeTurn, start = isWarmOn ? startWarm : startOneShot): Promise<void> {
    await start(turn).catch(error => {
      const { error: line, facts } = startFailure(error)
      turn.reply.fail(line, facts)
    })
  }

  /** Claude's own files may have been cleared. The window learns the new session as it learns every other. */
  async function beginInNewSession(turn: ClaudeTurn): Promise<void> {
    const { resume } = turn.settings
    // No second try.
    if (!resume) return turn.reply.fail(formatLocalEngineError('claude', 'no session'))
    logTelemetry('local_claude_resume_ignored', { reason: 'session_not_found', resumePreview: resume })
    if (turn.needsSession) return turn.reply.fail(SESSION_LOST)
    await begin({ ...turn, settings: { ...turn.settings, resume: null } })
  }

  async function startReadOnly({ reply, message, profile, settings }: ClaudeTurn): Promise<void> {
    const project = await projectPaths.safeProjectPathAsync(settings.cwd)
    if (!project) return reply.fail('Choose an available project on this Mac.')
    const [command, processEnv] = await programFor(profile)
    const args = readOnlyArguments(message, settings.model)
    runOnce(reply, { command, ...args, cwd: project, env: processEnv })
  }

  async function startOneShot(turn: ClaudeTurn): Promise<void> {
    const { reply, message, profile, settings } = turn
    const browserTools = await browserToolsFor(reply.threadId, settings.cwd)
    const { session, ...launch } = await launchFor(profile, settings, browserTools)
    const args = oneShotArguments(withBrowserNote(message, session), session)
    const onLostSession = () => beginInNewSession(turn)
    runOnce(reply, { ...launch, ...args, cwd: settings.cwd, onLostSession })
  }

  async function startWarm(turn: ClaudeTurn): Promise<void> {
    const { reply, message, profile, settings } = turn
    const { requestId, threadId } = reply
    if (warm.isAnswering(threadId)) return reply.fail(ALREADY_ANSWERING, { busy: true })
    let words = message
    if (!warm.canServe(threadId, settings)) {
      const browserTools = await browserToolsFor(threadId, settings.cwd)
      const { session, ...launch } = await launchFor(profile, settings, browserTools)
      words = withBrowserNote(message, session)
      const args = warmArguments(session)
      warm.spawnWarm(threadId, { ...launch, args, settings, hasBrowserTools: true })
      reply.tell({ type: 'local_started', cwd: settings.cwd })
    }
    // The process stays for the next message.
    if (requests.abortedRequests.delete(requestId)) return reply.stopped()
    warm.answer(threadId, reply, words, () => beginInNewSession(turn))
  }

  /** A Claude session id, or null. */
  function sanitizeClaudeResume(value: unknown): string | null {
    const resume = trimmedTextOf(value)
    if (/^[\da-f]{8}-[\da-f]{4}-[1-5][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/i.test(resume)) return resume
    if (resume) {
      logTelemetry('local_claude_resume_ignored', {
        reason: 'invalid_resume_value',
        resumePreview: resume.slice(0, 80),
      })
    }
    return null
  }

  const lane = {
    name: 'claude',
    starts: { startLocalChat },
    stop: warm.stop,
    steer: warm.steer,
  } satisfies EngineLane

  return {
    lane,
    /** The person's Claude account has changed. */
    stopAllWarm: warm.stopAllWarm,

    /** Starts a chat's warm process before its first message. */
    async prewarmLocalClaude(next: {
      threadId?: string
      cwd?: string
      resume?: string
    }): Promise<Result<{ warm?: boolean; skipped?: string }>> {
      if (!isWarmOn) return { ok: true, skipped: 'disabled' }
      if (isReceiptActionSelfTest(env)) return { ok: true, skipped: 'receipt-action-smoke' }
      const threadId = next.threadId || 'default'
      const cwd = await chatFolder(next.cwd)
      if (cwd === null) return { ok: false, warm: false, error: UNAPPROVED_FOLDER }
      const resume = sanitizeClaudeResume(next.resume)
      try {
        const profile = await accounts.activeProfile()
        const model = normalizeChatModel(env.TARQUEN_CHAT_MODEL)
        const settings = { ...(await settingsIn(cwd)), resume, profileId: profile.id, model }
        const { session, ...launch } = await launchFor(profile, settings, [])
        // A turn may have begun meanwhile.
        if (warm.isWarm(threadId, settings)) return { ok: true, warm: true }
        if (warm.isAnswering(threadId)) return { ok: false, warm: false, error: ALREADY_ANSWERING }
        const args = warmArguments(session)
        warm.spawnWarm(threadId, { ...launch, args, settings, hasBrowserTools: false })
        logTelemetry('local_claude_prewarm', { threadId, cwd })
        return { ok: true, warm: false }
      } catch (error) {
        return { ok: false, warm: false, error: formatLocalEngineError('claude', error) }
      }
    },
  }
}
