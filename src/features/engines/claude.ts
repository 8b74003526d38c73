import type { MainBridge } from '../../../bridge/main'
import type { WindowChatOwnership } from '../../lib/chat/ownership/windowChatOwnership'
import type { ClaudeLane } from '../../lib/engines/claude/claudeLane'

export interface ClaudeNeeds {
  bridge: MainBridge
  claude: Pick<ClaudeLane, 'prewarmLocalClaude'>
  ownership: Pick<WindowChatOwnership, 'state'>
}

export function claudeFeature({ bridge, claude, ownership }: ClaudeNeeds): void {
  bridge.handle('prewarmLocalClaude', (chat, { sender }) => {
    if (!ownership.state(sender.id, chat.threadId).editable) return { ok: true, skipped: 'another-window' }
    return claude.prewarmLocalClaude(chat)
  })
}
