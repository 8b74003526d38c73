import type {
  AcpChatStartPayload,
  BusinessChatStartPayload,
  ChatEventEnvelope,
  CodexChatStartPayload,
  CursorChatStartPayload,
  DevinChatStartPayload,
  GrokChatStartPayload,
  HomeChatStartPayload,
  LocalChatStartPayload,
  MuseChatStartPayload,
  Nuvro2ChatStartPayload,
  NuvroTurnReceipt,
  QvChatStartPayload,
  RemoteChatStartPayload,
  Result,
  TurnDone,
} from '../../src/types'
import { bareRequest, chatStart, event, oneWay, request } from '../kinds'

/**
 * The turns of a chat. The start gives a turn its `requestId`. Everything that happens then arrives on `onChatEvent`,
 * until exactly one `end` or `error`.
 */
export const chat = {
  startChat: chatStart<RemoteChatStartPayload & { requestId: string }>(),
  startBusinessChat: chatStart<BusinessChatStartPayload>(),
  startNuvro2Chat: chatStart<Nuvro2ChatStartPayload>(),
  startQvChat: chatStart<QvChatStartPayload>(),
  startLocalChat: chatStart<LocalChatStartPayload>(),
  startCodexChat: chatStart<CodexChatStartPayload>(),
  startAcpChat: chatStart<AcpChatStartPayload>(),
  startCursorChat: chatStart<CursorChatStartPayload>(),
  startDevinChat: chatStart<DevinChatStartPayload>(),
  startGrokChat: chatStart<GrokChatStartPayload>(),
  startMuseChat: chatStart<MuseChatStartPayload>(),
  startHomeChat: chatStart<HomeChatStartPayload>(),
  onChatEvent: event<ChatEventEnvelope>(),

  abortChat: oneWay<{ requestId: string; source?: string }>()
    .on('tarquen:chat-abort')
    .from((requestId: string, source?: 'user' | 'superseded' | 'new_chat' | 'system') => ({
      requestId,
      ...(typeof source === 'string' && { source }),
    })),
  /** Adds text to a running turn. `fallback` tells the page to send it once the turn is over. */
  steerChat: request<
    { requestId?: string; threadId: string; text: string },
    Result<{ mode?: 'live'; fallback?: 'queue' }>
  >(),
  respondCodexApproval: request<{ approvalId: string; decision: 'accept' | 'decline' }, Result>(),
  /** Repeats open questions for a page that has just loaded: while Codex pursues a goal, it may have asked earlier. */
  repeatCodexApprovals: bareRequest<void>(),
  notifyTurnDone: request<TurnDone, { shown: boolean; reason?: string; title?: string }>(),
  /** Saves the receipt of a turn that a reload or quit interrupted. */
  persistInterruptedTurnReceipt: request<NuvroTurnReceipt, NuvroTurnReceipt>(),
}
