/**
 * The way of a message out of the composer. While its skill loads and while it is sent, the person goes on typing, opens
 * another chat, or changes the project: what is on the screen then is never taken for what was there before.
 */
import { messageOf } from '../../../lib/base/errors'
import type { Attachment, Backend } from '../../../types'
import type { EngineChoice, SendOptions } from '../model'
import type { Skills } from './commands/skills'
import { buildInvokedSkillPrompt, parseSlashSkillName } from './commands/slashCommands'
import type { ComposerAction } from './composerState'
import { type Draft, emptyDraft, hasContent } from './drafts/draftStore'
import { markFirstDelta, markSendStart } from './measures/benchMarks'
import type { SendFeedback } from './useChatSendFeedback'

export type Send = (text: string, attachments: Attachment[], options: SendOptions) => Promise<unknown>

/** The composer at one moment. */
export interface ComposerNow {
  /** Ends in ":" as long as the chat doesn't exist. */
  conversationKey: string
  projectPath: string
  isLocked: boolean
  engine: EngineChoice | undefined
  /** The draft of a chat; a chat that a message creates has its own. */
  draftOf: (conversationKey: string) => DraftBox
  send: Send
}

export interface DraftBox {
  read(): Draft
  write(draft: Draft): void
}

export interface SendError {
  /** The chat that the message belongs to. */
  scope: string
  message: string
}

export interface SendMessageNeeds {
  now: () => ComposerNow
  skills: Pick<Skills, 'readSkill' | 'resolveProjectPath'>
  tell: (action: ComposerAction) => void
  beginFeedback: () => SendFeedback
  showError: (error: SendError | undefined) => void
  /** These have left the composer. */
  forgetPreviews: (attachments: readonly Attachment[]) => void
}

export function createSendMessage(needs: SendMessageNeeds) {
  const { now, skills, tell, beginFeedback, showError, forgetPreviews } = needs
  let attempts = 0
  let isLoadingSkill = false
  let resolvedPath = ''

  async function sendMessage({ asTask }: Pick<SendOptions, 'asTask'> = {}): Promise<void> {
    const composer = now()
    if (isLoadingSkill || composer.isLocked) return
    const { text: typed, attachments } = composer.draftOf(composer.conversationKey).read()
    const text = typed.trim()
    if (!text && attachments.length === 0) return

    if (asTask) return handOver(composer, text, attachments, { asTask })
    const skillName = parseSlashSkillName(text)
    if (!skillName) return handOver(composer, text, attachments)
    const attempt = ++attempts
    let modelText: string | undefined
    isLoadingSkill = true
    tell({ type: 'sendStarted', attempt })
    try {
      modelText = await promptWithSkill(composer, skillName, text)
    } catch (error) {
      tell({
        type: 'sendFailed',
        attempt,
        message: messageOf(error, 'Could not load this skill. Try again.'),
      })
      return
    } finally {
      isLoadingSkill = false
      tell({ type: 'sendFinished', attempt })
    }
    if (!now().isLocked) await handOver(composer, text, attachments, modelText ? { modelText } : {})
  }

  /** Nothing when no skill has this name: the message goes out as it was typed. */
  async function promptWithSkill(
    { projectPath, conversationKey }: ComposerNow,
    name: string,
    text: string,
  ): Promise<string | undefined> {
    if (!projectPath) resolvedPath ||= await skills.resolveProjectPath()
    const skill = await skills.readSkill(projectPath || resolvedPath, name)
    const then = now()
    if (then.projectPath !== projectPath)
      throw new Error('Project changed. Send the skill again in this project.')
    if (then.conversationKey !== conversationKey)
      throw new Error('Conversation changed. Send the skill again in this chat.')
    return skill && buildInvokedSkillPrompt(skill, text)
  }

  async function handOver(
    { conversationKey, engine, draftOf, send }: ComposerNow,
    text: string,
    attachments: Attachment[],
    options: SendOptions = {},
  ): Promise<void> {
    let scope = conversationKey
    const feedback = beginFeedback()
    showError(undefined)
    markSendStart()
    const sending = send(text, attachments, {
      ...(engine && targetOptions(engine)),
      ...options,
      ...(conversationKey.endsWith(':') && {
        onConversationCreated(key: string) {
          scope = key
          feedback.moveTo(key)
        },
      }),
      onTextDelta: markFirstDelta,
    })
    takeOut(draftOf(conversationKey), text, attachments)
    try {
      await sending
    } catch (error) {
      const draft = draftOf(scope)
      if (!hasContent(draft.read())) draft.write({ text, attachments })
      showError({ scope, message: messageOf(error, 'Message could not be sent.') })
    } finally {
      feedback.finish()
    }
  }

  /** What was typed since stays. */
  function takeOut(draft: DraftBox, text: string, sent: readonly Attachment[]): void {
    const left = draft.read()
    const paths = new Set(sent.map(({ path }) => path))
    draft.write({
      ...left,
      text: left.text.trim() === text ? emptyDraft.text : left.text,
      attachments: left.attachments.filter(({ path }) => !paths.has(path)),
    })
    forgetPreviews(sent)
  }

  return sendMessage
}

/** An engine hears of its own model only. */
function targetOptions({ backend, ...models }: EngineChoice): SendOptions {
  const option: { [Engine in Backend]?: SendOptions } = {
    codex: { targetCodexModel: models.codexModel },
    claude: { targetClaudeModel: models.claudeModel },
    'claude-acp': { targetClaudeModel: models.claudeModel },
    cursor: { targetCursorModel: models.cursorModel },
    devin: { targetDevinModel: models.devinModel },
    antigravity: { targetAntigravityModel: models.antigravityModel },
  }
  return { targetBackend: backend, ...option[backend] }
}
