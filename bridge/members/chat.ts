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
 * A turn of a chat. The start names the turn by a `requestId`; all that happens then arrives on `onChatEvent`, until
 * exactly one `end` or `error`.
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
  /** More words for a running turn. `fallback` asks the page to send them once the turn is over. */
  steerChat: request<
    { requestId?: string; threadId: string; text: string },
    Result<{ mode?: 'live'; fallback?: 'queue' }>
  >(),
  respondCodexApproval: request<{ approvalId: string; decision: 'accept' | 'decline' }, Result>(),
  /** For a page that has just loaded: Codex may wait for an answer since before, while it pursues a goal. */
  repeatCodexApprovals: bareRequest<void>(),
  notifyTurnDone: request<TurnDone, { shown: boolean; reason?: string; title?: string }>(),
  /** The receipt of a turn that a reload or quit cut off. */
  persistInterruptedTurnReceipt: request<NuvroTurnReceipt, NuvroTurnReceipt>(),
}
