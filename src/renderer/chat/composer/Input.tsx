import { ArrowUp, ListPlus, Square } from 'lucide-react'
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type Ref,
  useCallback,
  useEffect,
  useImperativeHandle,
  useReducer,
  useRef,
  useState,
} from 'react'
import type { Attachment } from '../../../types'
import { Button, IconButton, Spinner, useStableCallback } from '../../ui'
import { isFocusFree } from '../../ui/isFocusFree'
import { takeFocusNext } from '../../ui/returnFocus'
import { type EngineChoice, useElapsedLabel } from '../model'
import { AttachMenu } from './attachments/AttachMenu'
import { AttachmentChips } from './attachments/AttachmentChips'
import { useFileDrop } from './attachments/useFileDrop'
import './composer.css'
import { composerReducer, initialComposerState } from './composerState'
import { useComposing } from './composing'
import { chatDrafts } from './drafts/chatDrafts'
import { type Draft, hasContent } from './drafts/draftStore'
import { useDraft } from './drafts/useDraft'
import { createSendMessage, type Send, type SendError } from './sendMessage'
import { TextBox } from './TextBox'
import { useChatSendFeedback } from './useChatSendFeedback'
import { useTypingAnywhere } from './useTypingAnywhere'
import { writesCharacter } from './writesCharacter'

export interface InputProps {
  /** The text box. */
  ref?: Ref<HTMLTextAreaElement>
  /** Ends in ":" as long as the chat doesn't exist. */
  conversationKey: string
  /** Empty when the chat has no project. */
  projectPath: string
  /** Undefined while unknown: then the chat's own engine answers. */
  engine?: EngineChoice
  onSend: Send
  /** The person's newest message in the chat. */
  lastUserMessageId?: string
  /** A reply of this chat is on its way. */
  run?: { startedAt?: number; isStopping: boolean; onStop: () => void }
  /** Why nothing can be written here now, and what to do instead. */
  lock?: ReactNode
  /** What is written here can also be sent as a task. */
  takesTasks?: boolean
  /** Stands above the text. */
  queue?: ReactNode
  /** Chooses the engine. */
  picker?: ReactNode
  /** The buttons for speaking. */
  voice?: ReactNode
}

/** The place where the person writes to an engine. */
export function Input(props: InputProps) {
  const { conversationKey, projectPath, run, lock } = props
  const { skills, attaching } = useComposing()
  const [state, tell] = useReducer(composerReducer, initialComposerState)
  const [sendError, setSendError] = useState<SendError>()
  const [attachError, setAttachError] = useState<SendError>()

  const attachments = useDraft(conversationKey, draft => draft.attachments)
  const isWritten = useDraft(conversationKey, hasContent)
  const feedback = useChatSendFeedback(conversationKey, props.lastUserMessageId)

  const now = useStableCallback(() => ({
    conversationKey,
    projectPath,
    isLocked: Boolean(lock),
    engine: props.engine,
    send: props.onSend,
    draftOf: (conversation: string) => ({
      read: () => chatDrafts.read(conversation),
      write: (draft: Draft) => chatDrafts.write(conversation, draft),
    }),
  }))
  const beginFeedback = useStableCallback(feedback.begin)
  const [sendMessage] = useState(() =>
    createSendMessage({
      now,
      skills,
      tell,
      beginFeedback,
      showError: setSendError,
      forgetPreviews: attaching.forgetPreviews,
    }),
  )

  const send = useCallback(() => sendMessage(), [sendMessage])

  const root = useRef<HTMLElement>(null)
  const box = useRef<HTMLTextAreaElement>(null)
  useImperativeHandle(props.ref, () => box.current!, [])
  useTypingAnywhere(box)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat has come into view
  useEffect(() => {
    if (isFocusFree()) box.current!.focus({ preventScroll: true })
    else takeFocusNext(box.current!)
  }, [conversationKey])

  function changeAttachments(change: (before: Attachment[]) => Attachment[]): void {
    const draft = chatDrafts.read(conversationKey)
    chatDrafts.write(conversationKey, { ...draft, attachments: change(draft.attachments) })
  }

  const add = (attached: readonly Attachment[]) =>
    changeAttachments(before => [
      ...before,
      ...attached.filter(({ path }) => !before.some(known => known.path === path)),
    ])

  async function takeFiles(files: File[]): Promise<void> {
    if (lock) return
    // Not later: the person may type elsewhere by then.
    box.current?.focus()
    const { attachments, failure } = await attaching.attachFiles(files)
    setAttachError(failure ? { scope: conversationKey, message: failure } : undefined)
    add(attachments)
  }

  async function pickFiles(): Promise<void> {
    setAttachError(undefined)
    const fail = ({ message }: Error) => setAttachError({ scope: conversationKey, message })
    await attaching.pickFiles().then(add, fail)
  }

  function remove(attachment: Attachment): void {
    changeAttachments(before => before.filter(({ path }) => path !== attachment.path))
    attaching.forgetPreviews([attachment])
  }

  function forgetErrors(): void {
    tell({ type: 'clearSendError' })
    setAttachError(undefined)
  }

  // Whatever is pressed here, the person goes on writing: many buttons are gone once they were pressed.
  function onClick({ target }: MouseEvent): void {
    const isInside = root.current?.contains(target as Node)
    if (isInside && !(target as Element).closest('[aria-haspopup], [role="alert"]')) box.current?.focus()
  }

  /** A menu gives the focus back to its button. */
  function onKeyDown(event: KeyboardEvent): void {
    // The space bar presses the button.
    const isMeantForText = writesCharacter(event) && event.key !== ' '
    if (isMeantForText && root.current?.contains(event.target as Node)) box.current?.focus()
  }

  const isDropping = useFileDrop(root, takeFiles)
  const ownError = [attachError, sendError].find(error => error?.scope === conversationKey)
  const error = state.send.message || ownError?.message
  const isSending = feedback.waiting || state.send.kind === 'sending'
  const canSend = isWritten && state.send.kind === 'idle'
  // The model on this computer has no tools to carry them out with.
  const hasSkills = props.engine?.backend !== 'home'
  return (
    <section
      className="chat-composer"
      aria-label="New message"
      data-part="prompt-composer"
      data-dropping={isDropping || undefined}
      data-closed={(lock && !isWritten) || undefined}
      ref={root}
      onClick={onClick}
      onKeyDown={onKeyDown}
    >
      {props.queue}
      {attachments.length > 0 && (
        <AttachmentChips attachments={attachments} previewOf={attaching.previewOf} onRemove={remove} />
      )}
      <TextBox
        ref={box}
        conversationKey={conversationKey}
        projectPath={projectPath}
        list={state.list}
        tell={tell}
        placeholder={
          lock ? '' : run ? 'Write what comes next' : `Write a message${hasSkills ? ', or / for skills' : ''}`
        }
        hasSkills={hasSkills}
        readOnly={Boolean(lock)}
        onEdit={state.send.message || attachError ? forgetErrors : undefined}
        onSend={send}
        onFiles={takeFiles}
        onCancel={run?.onStop}
      />
      {error && <p role="alert">{error}</p>}
      {lock ? (
        <footer className="chat-composer-lock">{lock}</footer>
      ) : (
        <footer>
          <AttachMenu
            onAttach={pickFiles}
            onTask={props.takesTasks && canSend && !run ? () => sendMessage({ asTask: true }) : undefined}
          />
          <div className="chat-composer-engine">
            {props.picker}
            {props.voice}
          </div>
          <span className="chat-composer-gap" />
          {run ? (
            <RunControls {...run} canQueue={canSend} onQueue={send} />
          ) : (
            <IconButton
              label="Send"
              shortcut="↵"
              look="primary"
              icon={isSending ? <Spinner /> : <ArrowUp />}
              aria-busy={isSending}
              disabled={!canSend}
              onClick={send}
            />
          )}
        </footer>
      )}
    </section>
  )
}

interface RunControlsProps extends NonNullable<InputProps['run']> {
  canQueue: boolean
  onQueue: () => void
}

/** Shown as long as the reply runs. */
function RunControls({ startedAt, isStopping, onStop, canQueue, onQueue }: RunControlsProps) {
  const elapsed = useElapsedLabel(startedAt)
  return (
    <>
      <span className="chat-composer-elapsed" data-run-elapsed="">
        {isStopping ? 'Stopping…' : elapsed}
      </span>
      <Button look="quiet" aria-label="Queue" icon={<ListPlus />} disabled={!canQueue} onClick={onQueue}>
        Queue
      </Button>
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
