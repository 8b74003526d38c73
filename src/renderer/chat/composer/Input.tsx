import { ArrowUp, ListPlus, Square } from 'lucide-react'
import {
  type ChangeEvent,
  type ClipboardEvent,
  type KeyboardEvent,
  lazy,
  type ReactNode,
  Suspense,
  useEffect,
  useId,
  useReducer,
  useRef,
  useState,
} from 'react'
import type { Attachment } from '../../../types'
import { IconButton, Spinner, useStableCallback } from '../../ui'
import { type EngineChoice, useElapsedLabel } from '../model'
import { AttachMenu } from './attachments/AttachMenu'
import { AttachmentChips } from './attachments/AttachmentChips'
import { useFileDrop } from './attachments/useFileDrop'
import type { SlashCommand } from './commands/slashCommands'
import { useSkillMenu } from './commands/useSkillMenu'
import './composer.css'
import { composerReducer, initialComposerState } from './composerState'
import { useComposing } from './composing'
import { chatDraftKey, chatDrafts } from './drafts/chatDrafts'
import { hasContent } from './drafts/draftStore'
import { ideaDrafts } from './drafts/ideaDrafts'
import { useDraft } from './drafts/useDraft'
import { createSendMessage, type Send, type SendError } from './sendMessage'
import { useChatSendFeedback } from './useChatSendFeedback'

const SkillMenu = lazy(() => import('./commands/SkillMenu'))

export interface InputProps {
  /** Ends in ":" as long as the chat doesn't exist. */
  conversationKey: string
  /** Empty when the chat has no project. */
  projectPath: string
  engine: EngineChoice
  onSend: Send
  /** The person's newest message in the chat. */
  lastUserMessageId?: string
  /** A reply of this chat is on its way. */
  run?: { startedAt?: number; isStopping: boolean; onStop: () => void }
  /** Why nothing can be written here now, and what to do instead. */
  lock?: ReactNode
  /** The draft of a member's chat outlives the window under this key. */
  ideaDraftKey?: string
  onSendAsTask?: () => void
  /** Stands above the text. */
  queue?: ReactNode
  /** Chooses the engine. */
  picker?: ReactNode
  /** The buttons for speaking. */
  voice?: ReactNode
}

/** The place where the person writes to an engine. */
export function Input(props: InputProps) {
  const { conversationKey, projectPath, run, lock, ideaDraftKey } = props
  const { skills, attaching, measureInputLatency } = useComposing()
  const [state, tell] = useReducer(composerReducer, initialComposerState)
  const [sendError, setSendError] = useState<SendError>()
  const [attachError, setAttachError] = useState('')

  const drafts = ideaDraftKey ? ideaDrafts : chatDrafts
  const draftKeyOf = (conversation: string) => ideaDraftKey || chatDraftKey(conversation)
  const draftKey = draftKeyOf(conversationKey)
  const draft = useDraft(drafts, draftKey)
  const feedback = useChatSendFeedback(conversationKey, props.lastUserMessageId)
  const menu = useSkillMenu({ text: draft.text, projectPath, skills, list: state.list, tell })

  const now = useStableCallback(() => ({
    conversationKey,
    projectPath,
    isLocked: Boolean(lock),
    engine: props.engine,
    send: props.onSend,
    draftOf: (conversation: string) => ({
      read: () => drafts.read(draftKeyOf(conversation)),
      write: (changed: typeof draft) => drafts.write(draftKeyOf(conversation), changed),
    }),
  }))
  const beginFeedback = useStableCallback(feedback.begin)
  const [send] = useState(() =>
    createSendMessage({
      now,
      skills,
      tell,
      beginFeedback,
      showError: setSendError,
      forgetPreviews: attaching.forgetPreviews,
    }),
  )

  const box = useRef<HTMLTextAreaElement>(null)
  const root = useRef<HTMLDivElement>(null)
  const menuId = useId()
  const keyTime = useRef<number>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat has come into view
  useEffect(() => {
    const isTypingElsewhere = document.activeElement?.matches('input, textarea, [contenteditable]')
    if (!isTypingElsewhere) box.current?.focus({ preventScroll: true })
  }, [conversationKey])

  function setText(text: string): void {
    drafts.write(draftKey, { ...drafts.read(draftKey), text })
    tell({ type: 'clearSendError' })
    setAttachError('')
  }

  function onChange({ target }: ChangeEvent<HTMLTextAreaElement>): void {
    setText(target.value)
    measureInputLatency(keyTime.current)
    keyTime.current = undefined
  }

  function choose(command: SlashCommand): void {
    setText(`/${command.name} `)
    box.current?.focus()
  }

  function onKeyDown(event: KeyboardEvent): void {
    const { key, shiftKey, ctrlKey, metaKey, altKey, nativeEvent, timeStamp } = event
    // An input method is putting a word together: the key is for that.
    const isComposing = nativeEvent.isComposing || nativeEvent.keyCode === 229
    const isCharacter = key.length === 1 && !ctrlKey && !metaKey && !altKey && !isComposing
    keyTime.current = isCharacter ? timeStamp : undefined
    if (isComposing) return
    const action = menu.isOpen ? menuKeys[key] : key === 'Escape' ? props.run?.onStop : undefined
    if (action && !(shiftKey && key !== 'Escape')) {
      event.preventDefault()
      event.stopPropagation()
      action()
    } else if (key === 'Enter' && !shiftKey) {
      event.preventDefault()
      void send()
    }
  }

  const chooseHighlighted = () => {
    const command = menu.commands[menu.activeIndex]
    if (command) choose(command)
  }
  const menuKeys: Record<string, (() => void) | undefined> = {
    Enter() {
      if (menu.commands.length > 0) chooseHighlighted()
      else if (state.list.kind === 'ready') void send()
    },
    Tab: chooseHighlighted,
    Escape: () => setText(''),
    ArrowDown: () => menu.highlight(menu.activeIndex + 1),
    ArrowUp: () => menu.highlight(menu.activeIndex - 1),
  }

  function addFiles(attachments: readonly Attachment[]): void {
    const before = drafts.read(draftKey)
    const added = attachments.filter(({ path }) => !before.attachments.some(known => known.path === path))
    drafts.write(draftKey, { ...before, attachments: [...before.attachments, ...added] })
  }

  const takeFiles = async (files: File[]) => {
    if (lock) return
    const { attachments, failure = '' } = await attaching.attachFiles(files)
    setAttachError(failure)
    if (attachments.length > 0) addFiles(attachments)
  }

  async function pickFiles(): Promise<void> {
    setAttachError('')
    try {
      addFiles(await attaching.pickFiles())
    } catch (error) {
      setAttachError((error as Error).message)
    }
    box.current?.focus()
  }

  function onPaste(event: ClipboardEvent): void {
    const { files, types } = event.clipboardData
    // Tables and rich text bring a picture of themselves along.
    const isText = types.includes('text/plain') && types.includes('text/html')
    if (files.length === 0 || isText) return
    event.preventDefault()
    void takeFiles([...files])
  }

  function remove(attachment: Attachment): void {
    const { attachments } = draft
    drafts.write(draftKey, {
      ...draft,
      attachments: attachments.filter(({ path }) => path !== attachment.path),
    })
    attaching.forgetPreviews([attachment])
    box.current?.focus()
  }

  const isDropping = useFileDrop(root, takeFiles)
  const error =
    state.send.message || attachError || (sendError?.scope === conversationKey ? sendError.message : '')
  const canSend = hasContent(draft) && state.send.kind === 'idle'
  return (
    <div className="composer" data-part="prompt-composer" data-dropping={isDropping || undefined} ref={root}>
      {menu.isOpen && !lock && (
        <Suspense>
          <SkillMenu
            id={menuId}
            commands={menu.commands}
            isLoading={state.list.kind === 'loading' && state.list.commands.length === 0}
            error={state.list.message}
            onRetry={menu.retry}
            activeIndex={menu.activeIndex}
            onActiveIndexChange={menu.highlight}
            onSelect={choose}
          />
        </Suspense>
      )}
      {props.queue}
      {draft.attachments.length > 0 && (
        <AttachmentChips attachments={draft.attachments} previewOf={attaching.previewOf} onRemove={remove} />
      )}
      <textarea
        ref={box}
        rows={1}
        aria-label="Message"
        aria-controls={menu.isOpen ? menuId : undefined}
        aria-activedescendant={menu.commands.length > 0 ? `${menuId}-${menu.activeIndex}` : undefined}
        placeholder={run ? 'Write what comes next' : 'Write a message, or / for skills'}
        readOnly={Boolean(lock)}
        value={draft.text}
        onChange={onChange}
        onKeyDown={onKeyDown}
        onPaste={onPaste}
      />
      {error && <p role="alert">{error}</p>}
      {lock ? (
        <footer className="composer-lock">{lock}</footer>
      ) : (
        <footer>
          <AttachMenu onAttach={() => void pickFiles()} onTask={props.onSendAsTask} />
          {props.picker}
          <span className="composer-gap" />
          {props.voice}
          {run ? (
            <RunControls {...run} canQueue={canSend} onQueue={send} />
          ) : (
            <IconButton
              label="Send"
              shortcut="↵"
              look="primary"
              icon={
                feedback.waiting || state.send.kind === 'sending' ? <Spinner label="Sending" /> : <ArrowUp />
              }
              disabled={!canSend}
              onClick={() => void send()}
            />
          )}
        </footer>
      )}
    </div>
  )
}

interface RunControlsProps extends NonNullable<InputProps['run']> {
  canQueue: boolean
  onQueue: () => Promise<void>
}

/** They exist as long as the reply runs. */
function RunControls({ startedAt, isStopping, onStop, canQueue, onQueue }: RunControlsProps) {
  const elapsed = useElapsedLabel(startedAt)
  return (
    <>
      <span className="composer-elapsed">{isStopping ? 'Stopping…' : elapsed}</span>
      <IconButton
        label="Queue"
        shortcut="↵"
        icon={<ListPlus />}
        disabled={!canQueue}
        onClick={() => void onQueue()}
      />
      <IconButton
        label="Stop"
        shortcut="Esc"
        look="primary"
        icon={<Square />}
        disabled={isStopping}
        onClick={onStop}
      />
    </>
  )
}
