import type { MainBridge } from '../../../bridge/main'
import { isReceiptActionSelfTest } from '../../lib/chat/receiptActionSelfTest'
import type { WindowChatOwnership } from '../../lib/chatOwnership/windowChatOwnership'
import type { ClaudeLane } from '../../lib/engines/claude/claudeLane'

export interface ClaudeNeeds {
  bridge: MainBridge
  env: NodeJS.ProcessEnv
  claude: Pick<ClaudeLane, 'prewarmLocalClaude'>
  ownership: Pick<WindowChatOwnership, 'state'>
}

export function claudeFeature({ bridge, env, claude, ownership }: ClaudeNeeds): void {
  bridge.handle('prewarmLocalClaude', (chat, { sender }) => {
    if (!ownership.state(sender.id, chat.threadId).editable) return { ok: true, skipped: 'another-window' }
    if (isReceiptActionSelfTest(env)) return { ok: true, skipped: 'receipt-action-smoke' }
    return claude.prewarmLocalClaude(chat)
  })
}
