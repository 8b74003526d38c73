/** What a window sends to start a turn, one record per engine lane. The answer comes as chat events. */
import type { AcpRegistryBackend, CodexSpeedMode } from './engines'
import type { ProjectKind } from './projects'

interface ChatStart {
  requestId: string
  threadId?: string
  /** All that the engine reads. */
  message: string
  /** The person's own words, by which their intent is judged. What was put around them for the engine isn't in them. */
  userMessage?: string
  /** An approved project folder. */
  cwd?: string
  /** `message` leaves out what the resumed session has heard. Where that is lost, the turn fails with `SESSION_LOST`. */
  needsSession?: boolean
}

/** One earlier message, for engines that keep no session. */
export interface ChatTurnText {
  role: 'user' | 'assistant'
  content: string
}

export interface LocalChatStartPayload extends ChatStart {
  model?: string
  /** The Claude session to go on with. */
  resume?: string | null
  /** The markdown document that is open beside the chat. */
  openDocPath?: string
  /** One turn that plans and changes nothing. */
  readOnly?: boolean
}

export interface CodexChatStartPayload extends ChatStart {
  projectId?: string
  model?: string
  reasoningEffort?: 'low' | 'medium' | 'high' | 'xhigh'
  speedMode?: CodexSpeedMode
  /** The Codex thread to go on with. */
  resume?: string | null
}

export interface AcpChatStartPayload extends ChatStart {
  engineId: 'claude-acp' | 'codex-acp' | 'antigravity' | AcpRegistryBackend | (string & {})
  resume?: string | null
  model?: string
  effort?: 'low' | 'medium' | 'high' | 'xhigh' | 'max'
  /** Claude alone works on a cloud computer. */
  cloud?: CloudBinding
}

/** The cloud computer of a project. */
export interface CloudBinding {
  businessId: string
  workspaceId: string
}

export interface DevinChatStartPayload extends ChatStart {
  resume?: string | null
  model?: string
}

export interface GrokChatStartPayload extends ChatStart {
  memberSlug?: string
  model?: string
}

export interface MuseChatStartPayload extends ChatStart {
  memberSlug?: string
  model?: string
}

export type CursorWorkspaceExecutionTarget = 'local_desktop' | 'cloud_workspace' | 'cloud_scratch'

export interface CursorChatStartPayload extends ChatStart {
  projectId?: string
  model?: string
  workspaceExecutionTarget?: CursorWorkspaceExecutionTarget
  workspaceKind?: ProjectKind
  businessId?: string
  workspaceId?: string
  authMode?: string
}

export interface Nuvro2ChatStartPayload extends ChatStart {
  projectId?: string
  conversationId?: string
  sessionId?: string
  previousMessages?: ChatTurnText[]
  model: string
  useTools?: boolean
  planMode?: boolean
  memberSlug?: string
  openDocPath?: string
  attachments?: Nuvro2AttachmentMetadata[]
}

export interface Nuvro2AttachmentMetadata {
  path: string
  name: string
  kind: 'image' | 'pdf' | 'text' | 'file'
  mimeType: string
  sizeBytes?: number
}

export interface QvChatStartPayload extends ChatStart {
  lane?: string
  model?: string
  planMode?: boolean
  bypassPermissions?: boolean
  resumeSessionId?: string
  continueSession?: boolean
  maxTurns?: number
  allowedTools?: string[]
  route?: string
}

export interface HomeChatStartPayload {
  requestId: string
  threadId?: string
  messages: ChatTurnText[]
  ownerName?: string
  projectId?: string
  memberSlug?: string
  /** The mail whose reply is drafted anew. */
  draftTarget?: string
}

/** A quick chat with a cloud agent. */
export interface RemoteChatStartPayload {
  requestId?: string
  /** Refused unless it is the configured one. */
  backendUrl?: string
  agentId?: string
  message: string
  conversationId?: string
  model?: string
  reasoningEffort?: 'none' | 'low' | 'medium' | 'high' | 'xhigh'
  verbosity?: 'low' | 'medium' | 'high'
  fastMode?: boolean
}

/** A chat with a business's cloud computer. */
export interface BusinessChatStartPayload {
  requestId: string
  /** Refused unless it is the configured one. */
  backendUrl?: string
  businessId: string
  workspaceId: string
  message: string
  conversationId?: string
  model?: string
  authMode?: string
}
