/**
 * The place where the person writes. The page's start makes `createComposing` once; a chat's pane puts `ChatComposer` at
 * its foot, and marks itself with `data-drop-area`, so that files can be dropped anywhere on it.
 */
export { ChatComposer, type ChatComposerProps } from './ChatComposer'
export { ChatQueue } from './ChatQueue'
export { SaveNotice } from './ComposerNotices'
export { type Composing, ComposingProvider, createComposing } from './composing'
export { restoreChatDrafts } from './drafts/chatDrafts'
export { type MemberDraft, useMemberDrafts } from './drafts/memberDrafts'
export { Input, type InputProps } from './Input'
