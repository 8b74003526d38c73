/** Decides all about a turn before anything of it is sent: where it goes, what the model reads, and what it may do. */
import type { Nuvro2AttachmentMetadata, Nuvro2ChatStartPayload } from '../../../types'
import { isLocalBackendUrl } from '../../backend/backendUrl'
import { listOf, trimmedTextOf } from '../../base/json/fields'
import type { TurnReply } from '../../chat/turnReply'
import { authTokenForBackend } from '../backendChoice'
import type { TurnTools } from '../cloudEngine'
import {
  buildNuvro2AttachmentContextBlock,
  nuvro2InlineImageAttachments,
  validateNuvro2Attachment,
} from '../context/attachments'
import { withContext } from '../context/backendCut'
import { BROWSER_NOTE } from '../context/browserNote'
import { buildNuvro2DesktopComputerContext } from '../context/computerContext'
import type { ConnectionContext } from '../context/connectionContext'
import { buildNuvro2MemberBriefing, isIntroduced, loadNuvro2MemberIdentity } from '../context/memberBriefing'
import { describeOpenDocument } from '../context/openDocument'
import { normalizeNuvro2PreviousMessages } from '../context/previousMessages'
import { loadNuvro2TeamSnapshot } from '../context/teamSnapshot'
import { buildNuvro2WorkContinuationBlock } from '../context/workContinuation'
import {
  nuvro2ConnectionContextIntent,
  nuvro2ExternalActionIntent,
  nuvro2MaxTurnsForIntent,
} from '../routing/turnIntents'
import { modelForPictures } from '../tiers'

const NUVRO2_CHAT_MAX_OUTPUT_TOKENS = 4096

/** A chat has no check of its own to pass. */
export const VERIFY_COMMAND = 'true'

/** A turn whose folder is approved. */
export interface AskedTurn {
  start: Nuvro2ChatStartPayload
  reply: TurnReply
  startedAt: number
  /** The message as the window built it. */
  prompt: string
  /** What the person themselves says in it: intent and approval are read from this alone. */
  intent: string
  model: string
  conversationKey: string
  workDir: string
  workDirExists: boolean
}

export type PreparedTurn = Awaited<ReturnType<typeof prepareTurn>>

export async function prepareTurn(asked: AskedTurn, tools: TurnTools) {
  const { start, reply, prompt, intent, conversationKey, workDir } = asked
  const { requestId, threadId } = reply
  const useTools = Boolean(start.useTools)

  const backend = await chooseBackend(useTools, tools)
  const desktopExecutorAvailable = useTools && !backend.isLocal && asked.workDirExists
  // A backend on this computer reads the disk itself.
  const canSendLocalWorkspace = desktopExecutorAvailable || (useTools && backend.isLocal)

  const [context, computerUse] = await Promise.all([
    gatherContext(asked, canSendLocalWorkspace, tools),
    tools.neighbours.computerUse.turnFields(),
  ])
  const { pictures, previousMessages, memberSlug } = context
  const model = pictures.length > 0 ? modelForPictures(asked.model) : asked.model
  const allowExternalActions = nuvro2ExternalActionIntent(intent)
  const needsConnectionContext =
    canSendLocalWorkspace || allowExternalActions || nuvro2ConnectionContextIntent(intent)
  const maxTurns = nuvro2MaxTurnsForIntent(intent, { canSendLocalWorkspace, needsConnectionContext })

  return {
    ...asked,
    model,
    backend,
    maxTurns,
    canSendLocalWorkspace,
    desktopExecutorAvailable,
    needsConnectionContext,
    readAllowlist: context.readAllowlist,

    /** For the log. */
    facts: {
      backend: canSendLocalWorkspace ? 'nuvro2-tools' : 'nuvro2-direct',
      backendSource: backend.source,
      messageLen: prompt.length,
      model,
      conversationId: conversationKey,
      maxTurns,
      hasOpenDoc: context.hasOpenDoc,
      attachmentCount: context.attachmentCount,
    },

    receiptBase: {
      requestId,
      threadId,
      model,
      workspace: useTools ? workDir : 'cloud',
      prompt,
      computer_context: buildNuvro2DesktopComputerContext({
        requestedLocalComputer: useTools,
        canSendLocalWorkspace,
        workDir,
        backendSource: backend.source,
      }),
    },

    body: (connections: ConnectionContext | null) => ({
      message: context.message,
      model,
      surface: 'dashboard_orb',
      // The model may offer buttons, but no second call is spent on making some.
      guarantee_options: false,
      max_turns: maxTurns,
      max_output_tokens: NUVRO2_CHAT_MAX_OUTPUT_TOKENS,
      verify_command: VERIFY_COMMAND,
      allow_external_actions: allowExternalActions,
      cleanup_external_actions: allowExternalActions,
      thread_id: threadId,
      conversation_id: conversationKey,
      ...(start.sessionId && { session_id: start.sessionId }),
      ...(previousMessages.length > 0 && { previous_messages: previousMessages }),
      ...(connections && { connection_context: connections }),
      ...(canSendLocalWorkspace && { workspace_path: workDir }),
      ...(desktopExecutorAvailable && { local_executor: true }),
      ...(start.planMode && { permission_mode: 'plan' }),
      ...(memberSlug && { member_slug: memberSlug }),
      ...(pictures.length > 0 && { attachments: pictures }),
      ...computerUse,
    }),
  }
}

async function chooseBackend(useTools: boolean, { account, backends }: TurnTools) {
  const { backendUrl: configuredBackendUrl, authToken } = await account.getConfigPayloadAsync({
    includeCli: false,
  })
  const { url, source } = await backends.resolveNuvro2BackendUrl({ configuredBackendUrl, useTools })
  return {
    url,
    source,
    isLocal: isLocalBackendUrl(url),
    token: authTokenForBackend(url, authToken),
    billingUrl: backends.nuvro2BillingApiBase({ backendUrl: url, configuredBackendUrl }),
    account: { configuredBackendUrl, authToken },
  }
}

/** What this computer adds to the person's words. Whatever can't be read is left out; none of it fails a turn. */
async function gatherContext(asked: AskedTurn, canSendLocalWorkspace: boolean, tools: TurnTools) {
  const { start, reply, workDir } = asked
  const [attachments, member, snapshot] = await Promise.all([
    readableAttachments(start.attachments, tools),
    loadNuvro2MemberIdentity({ cwd: workDir, memberSlug: start.memberSlug, threadId: reply.threadId }),
    loadNuvro2TeamSnapshot(workDir),
  ])
  const previousMessages = normalizeNuvro2PreviousMessages(start.previousMessages)
  const readable = new Set(attachments.map(({ path }) => path))
  const openDocPath = trimmedTextOf(start.openDocPath)

  const editableFolder = canSendLocalWorkspace && !start.planMode ? workDir : undefined
  const opened = openDocPath
    ? await describeOpenDocument({ path: openDocPath, editableFolder }, tools)
    : undefined
  if (opened?.readable) readable.add(opened.readable)
  // Plan mode refuses every command and every change, whatever the person asks for.
  const abilities = () => [
    start.planMode ? '' : BROWSER_NOTE,
    buildNuvro2WorkContinuationBlock({
      message: start.planMode ? '' : asked.intent,
      previousMessages,
      lastTurnStopped: tools.nuvro2BudgetStops.stopped(asked.conversationKey),
    }),
  ]

  return {
    message: withContext(asked.prompt, [
      opened?.block ?? '',
      snapshot,
      isIntroduced(asked.prompt) ? '' : buildNuvro2MemberBriefing(member),
      buildNuvro2AttachmentContextBlock(attachments),
      ...(canSendLocalWorkspace ? abilities() : []),
    ]),
    previousMessages,
    memberSlug: member?.slug,
    pictures: await nuvro2InlineImageAttachments(attachments),
    readAllowlist: [...readable],
    hasOpenDoc: openDocPath !== '',
    attachmentCount: attachments.length,
  }
}

async function readableAttachments(given: unknown, { isPathReadableAsync }: TurnTools) {
  const kept: Nuvro2AttachmentMetadata[] = []
  for (const attachment of await Promise.all(listOf(given).map(validateNuvro2Attachment))) {
    if (attachment && (await isPathReadableAsync(attachment.path))) kept.push(attachment)
  }
  return kept
}
