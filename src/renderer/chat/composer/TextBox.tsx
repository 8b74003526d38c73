import {
  type ChangeEvent,
  type ClipboardEvent,
  type Dispatch,
  type KeyboardEvent,
  type RefObject,
  useId,
  useLayoutEffect,
  useRef,
} from 'react'
import { lazyView } from '../../ui'
import type { SlashCommand } from './commands/slashCommands'
import { skillRowId, useSkillMenu } from './commands/useSkillMenu'
import type { ComposerAction, ComposerState } from './composerState'
import { useComposing } from './composing'
import { chatDrafts } from './drafts/chatDrafts'
import { useDraft } from './drafts/useDraft'
import { writesCharacter } from './writesCharacter'

const SkillMenu = lazyView(async () => (await import('./commands/SkillMenu')).default)

export interface TextBoxProps {
  ref: RefObject<HTMLTextAreaElement | null>
  conversationKey: string
  projectPath: string
  list: ComposerState['list']
  tell: Dispatch<ComposerAction>
  placeholder: string
  /** A slash opens their menu. */
  hasSkills: boolean
  readOnly: boolean
  /** The person has changed the text. */
  onEdit?: () => void
  onSend: () => unknown
  onFiles: (files: File[]) => unknown
  /** Escape. */
  onCancel?: () => void
}

/** The text, and the menu of slash words above it. Nothing else of the composer is drawn again for a typed character. */
export function TextBox(props: TextBoxProps) {
  const { ref, conversationKey, projectPath, list, tell, placeholder, hasSkills, readOnly } = props
  const { skills, measureInputLatency } = useComposing()
  const text = useDraft(conversationKey, draft => draft.text)
  const menu = useSkillMenu({ text: readOnly || !hasSkills ? '' : text, projectPath, skills, list, tell })
  const menuId = useId()
  const keyTime = useRef<number>(undefined)

  // React would write the whole text back into the page for every key, which takes long when a log was pasted.
  useLayoutEffect(() => {
    if (ref.current && ref.current.value !== text) ref.current.value = text
  }, [ref, text])

  const setText = (changed: string) =>
    chatDrafts.write(conversationKey, { ...chatDrafts.read(conversationKey), text: changed })

  function onChange({ target }: ChangeEvent<HTMLTextAreaElement>): void {
    setText(target.value)
    props.onEdit?.()
    measureInputLatency(keyTime.current)
    keyTime.current = undefined
  }

  function choose(command: SlashCommand | undefined): void {
    if (command) setText(`/${command.name} `)
    ref.current?.focus()
  }

  /** What a key does besides writing. */
  const keys: Record<string, (() => unknown) | undefined> = { Enter: props.onSend, Escape: props.onCancel }
  const chosen = menu.commands[menu.activeIndex]
  const menuKeys: typeof keys = {
    Enter: chosen ? () => choose(chosen) : list.kind === 'ready' ? props.onSend : () => {},
    Tab: () => choose(chosen),
    Escape: () => setText(''),
    ArrowDown: () => menu.highlight(menu.activeIndex + 1),
    ArrowUp: () => menu.highlight(menu.activeIndex - 1),
  }

  function onKeyDown(event: KeyboardEvent): void {
    const { key, shiftKey, nativeEvent, timeStamp } = event
    // An input method is putting a word together: the key is for that.
    const isComposing = nativeEvent.isComposing || nativeEvent.keyCode === 229
    keyTime.current = writesCharacter(event) && !isComposing ? timeStamp : undefined
    const action = isComposing || shiftKey ? undefined : (menu.isOpen ? menuKeys : keys)[key]
    if (!action) return
    event.preventDefault()
    event.stopPropagation()
    action()
  }

  function onPaste(event: ClipboardEvent): void {
    const { files, types } = event.clipboardData
    // Tables and rich text bring a picture of themselves along.
    const isText = types.includes('text/plain') && types.includes('text/html')
    if (files.length === 0 || isText) return
    event.preventDefault()
    props.onFiles([...files])
  }

  return (
    <>
      {menu.isOpen && (
        <SkillMenu
          id={menuId}
          commands={menu.commands}
          isLoading={list.kind === 'loading' && list.commands.length === 0}
          error={list.message}
          onRetry={menu.retry}
          activeIndex={menu.activeIndex}
          onActiveIndexChange={menu.highlight}
          onSelect={choose}
        />
      )}
      <textarea
        ref={ref}
        rows={1}
        aria-label="Message"
        aria-controls={menu.isOpen ? menuId : undefined}
        aria-activedescendant={chosen && skillRowId(menuId, menu.activeIndex)}
        placeholder={placeholder}
        readOnly={readOnly}
        onChange={onChange}
        onKeyDown={onKeyDown}
        onPaste={onPaste}
      />
    </>
  )
}
