/** Chats on the Codex that is installed on this computer. */
import type { CodexAccountProfile, CodexChatStartPayload, Result } from '../../../types'
import type { RequestRegistry } from '../../application/requests/requestRegistry'
import type { RunningWork } from '../../application/requests/runningWork'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { AbortSource } from '../../chat/abortSources'
import type { Chat } from '../../chat/chat'
import type { EngineLane } from '../../chat/lane'
import { SESSION_LOST } from '../../chat/sharedTexts'
import { createTurnReplies, inParagraphs, type TurnAddress, untilItWorksOn } from '../../chat/turnReply'
import type { FolderTrust } from '../../security/folderTrust/folderTrust'
import type { Page } from '../../security/pages'
import { withNuvroBrowserPreference } from '../browserPreference'
import { type ChatFolder, UNAPPROVED_FOLDER } from '../chatFolder'
import type { EngineAccounts } from '../engineAccounts'
import { localEngineWorkspaceIssueAsync } from '../localWorkspace'
import { APPROVAL_GONE, type ApprovalDecision } from './approvals'
import { type CodexListenerNeeds, createCodexListener } from './codexListener'
import { type CodexProcessesNeeds, createCodexProcesses } from './codexProcesses'
import { type CodexSettings, normalizeCodexReasoningEffort, normalizeCodexSpeedMode } from './codexSettings'
import { createCodexStops, interruptStopped } from './codexStops'
import { codexSkills, openCodexThread } from './codexThread'
import { type CodexTurn, createCodexTurns } from './codexTurns'
import { foreignFolderArguments, withForeignNotes } from './foreignFolder'
import { type CodexTurnRecord, textInput } from './protocol'

/** How long Codex may take to accept a message; its work on it may take longer. */
const CODEX_TURN_TIMEOUT_MS = 600_000
const STEER_TIMEOUT_MS = 5000

export interface CodexLaneNeeds
  extends Omit<CodexProcessesNeeds, 'turns' | 'publishApproval' | 'hear'>,
    Pick<CodexListenerNeeds, 'recordChatGoalUpdates'> {
  chat: Pick<Chat, 'markTurnStart' | 'markTurnEnd' | 'notePursuit' | 'sendChatEventDirect'>
  requests: Pick<RequestRegistry, 'abortedRequests' | 'stopWitnesses'>
  runningWork: Pick<RunningWork, 'enter'>
  accounts: Pick<EngineAccounts<CodexAccountProfile>, 'activeProfile' | 'accountEnv'>
  folderTrust: Pick<FolderTrust, 'isTrusted'>
  chatFolder: ChatFolder
  resolveDesktopCodexModel: (wanted: unknown) => Promise<string>
}

export type CodexLane = ReturnType<typeof createCodexLane>

export function createCodexLane(needs: CodexLaneNeeds) {
  const { chat, requests, runningWork, accounts, chatFolder, resolveDesktopCodexModel } = needs
  const turns = createCodexTurns(chat)
  const send = chat.sendChatEventDirect
  const processes = createCodexProcesses({
    ...needs,
    turns,
    hear: createCodexListener({ ...needs, turns, send }),
    publishApproval(page, packet) {
      const { requestId, threadId } = packet
      send(page, { type: 'codex-approval', requestId, threadId, data: packet })
    },
  })
  const stops = createCodexStops({ turns, stopCodex: processes.stopCodex })
  // Words reach the window just as Codex tells them, never in batches.
  const replyTo = createTurnReplies({
    ...chat,
    sendChatEvent(page, event) {
      send(page, event)
      return true
    },
  })

  runningWork.enter('codex', {
    serves: requestId => turns.find(requestId) !== undefined,
    end: processes.stopAllCodex,
  })

  async function startCodexChat(start: CodexChatStartPayload, page: Page): Promise<void> {
    const address = { page, requestId: start.requestId, threadId: start.threadId || 'default' }
    const turn = turns.open(inParagraphs(untilItWorksOn(replyTo(address, 'codex'))), start.projectId)
    try {
      await begin(turn, start)
    } catch (error) {
      if (!turns.isOpen(turn)) return
      const { process } = turn
      turns.fail(turn, error)
      if (process?.activeHelperIds.size === 0) processes.stopCodex(process)
    }
  }

  const folderArguments = async (folder: string, profile: CodexAccountProfile) =>
    (await needs.folderTrust.isTrusted(folder))
      ? []
      : foreignFolderArguments(folder, accounts.accountEnv(profile))

  /** Settles when Codex has accepted the message. */
  async function begin(turn: CodexTurn, start: CodexChatStartPayload): Promise<void> {
    const step = <Result>(work: Promise<Result>) => turns.during(turn, work)

    const cwd = await step(chatFolder(start.cwd, turn.reply.page))
    if (cwd === null) return turns.refuse(turn, UNAPPROVED_FOLDER)
    const message = sanitizeJsonText(start.message)
    const profile = await step(accounts.activeProfile())
    const settings: CodexSettings = {
      cwd,
      model: await step(resolveDesktopCodexModel(start.model)),
      reasoningEffort: normalizeCodexReasoningEffort(start.reasoningEffort),
      speedMode: normalizeCodexSpeedMode(start.speedMode),
      folderArguments: await step(folderArguments(cwd, profile)),
      programsLeftOut: needs.programs.programsLeftOut(cwd),
    }
    const { model, reasoningEffort, speedMode } = settings
    const facts = { backend: 'codex', messageLen: message.length, model, reasoningEffort, speedMode }
    chat.markTurnStart(start.requestId, facts)
    const issue = await step(localEngineWorkspaceIssueAsync('codex', cwd, start.userMessage ?? message))
    if (issue) return turns.refuse(turn, issue, { workspace: cwd })

    const process = await processes.claim(turn, profile, settings)
    if (!process) return turns.refuse(turn, 'codex is already running a turn', { busy: true })
    const thread = await step(openCodexThread(process, start.resume || null, turns))
    if (start.needsSession && thread.isNew) return turns.refuse(turn, SESSION_LOST)
    const skills = await step(codexSkills(process))
    turn.reply.tell({
      type: 'system_init',
      session_id: thread.id,
      model: thread.model ?? model,
      cwd: thread.cwd ?? cwd,
      skills,
      codexProfileId: profile.id,
    })
    const isForeign = settings.folderArguments.length > 0
    const request = isForeign ? await step(withForeignNotes(message, cwd, thread)) : message

    turns.ask(process)
    // A resumed thread has read the note.
    const isNews = process.hasBrowserTools && thread.id !== start.resume
    const text = isNews ? withNuvroBrowserPreference(request) : request
    const words = { threadId: thread.id, input: textInput(text) }
    const accepted = await step(
      process.rpc.request<{ turn?: CodexTurnRecord }>('turn/start', words, CODEX_TURN_TIMEOUT_MS),
    )
    turns.accept(process, accepted.turn?.id)
    interruptStopped(process)
  }

  /** The person's own stop leaves the process alone where Codex can end the turn by itself. */
  function stop(requestId: string, source: AbortSource): void {
    const turn = turns.find(requestId)
    const process = turn?.process ?? pursuitAfter(requestId)
    if (!turn && !process) return
    requests.abortedRequests.delete(requestId)
    const isPersons = source === 'user' || source === 'superseded'
    if (!turn) {
      // A page that takes the reply for cut off may say so just after its end. The goal goes on.
      if (source !== 'system') stops.stopPursuit(process!)
      return
    }
    if (isPersons && stops.stopReply(turn, source === 'user')) return
    if (process) processes.stopCodex(process)
    turns.stop(turn)
  }

  const pursuitAfter = (requestId: string) =>
    [...processes.codexProcesses.values()].find(
      ({ work, latestTurn }) => work.step === 'pursuing' && latestTurn?.reply.requestId === requestId,
    )

  /** False when Codex doesn't take the words into the running turn. */
  async function steerCodexTurn({ page, requestId, threadId }: TurnAddress, text: string): Promise<boolean> {
    const turn = turns.find(requestId)
    const { process, reply } = turn ?? {}
    const isItsTurn = reply?.page.id === page.id && reply.threadId === threadId
    const { step, codexTurnId: expectedTurnId } = process?.work ?? {}
    const isAnswering = step === 'accepted' || step === 'answering'
    if (!isItsTurn || !process || !isAnswering || !expectedTurnId) return false
    const words = { threadId: process.codexThreadId, expectedTurnId, input: textInput(text) }
    return process.rpc.request('turn/steer', words, STEER_TIMEOUT_MS).then(
      () => true,
      () => false,
    )
  }

  const lane = {
    name: 'codex',
    starts: { startCodexChat },
    stop,
    steer: steerCodexTurn,
  } satisfies EngineLane

  return {
    lane,
    stopAllCodex: processes.stopAllCodex,

    /** The person's answer to something that Codex asked in this window. */
    answerApproval(approvalId: string, decision: ApprovalDecision, page: Page): Result {
      for (const { approvals } of processes.codexProcesses.values()) {
        if (approvals.resolve(approvalId, decision, page).ok) return { ok: true }
      }
      return { ok: false, error: APPROVAL_GONE }
    },

    /** A page that was loaded anew ends the turns that it ran, but goals go on. */
    repeatApprovals(page: Page): void {
      for (const { approvals, work } of processes.codexProcesses.values())
        if (work.step === 'pursuing') approvals.repeat(page)
    },
  }
}
