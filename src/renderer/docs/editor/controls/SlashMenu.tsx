import { useEffect, useId, useState } from 'react'
import { flushSync } from 'react-dom'
import { KeyCap, useStableCallback } from '../../../ui'
import '../../../ui/menu.css'
import { blockAtCaret, revealCaret } from '../editing/caret'
import { deleteSlashQuery, type SlashAnchor, slashQueryAtCaret } from '../editing/slashQuery'
import type { Surface } from '../surface'
import { Floating } from './Floating'
import { type SlashCommand, slashCommandsFor } from './slashCommands'

/** Opens when "/" is typed at the start of a word, and narrows with what follows. */
export function SlashMenu({ surface }: { surface: Surface }) {
  const { root } = surface
  const id = useId()
  const [anchor, setAnchor] = useState<SlashAnchor>()
  const [chosen, setChosen] = useState(0)
  const commands = anchor ? slashCommandsFor(anchor.query) : []
  const activeId = commands.length ? `${id}-${chosen}` : undefined
  const close = () => setAnchor(undefined)

  function run(command: SlashCommand) {
    close()
    surface.edit(() => {
      const block = blockAtCaret(root)
      deleteSlashQuery(root, anchor!.query)
      if (block) command.run(block, root)
    })
    revealCaret(root)
  }

  const follow = useStableCallback((event: Event) => {
    const opens = event instanceof InputEvent && event.data === '/'
    if (!opens && !anchor) return
    const found = slashQueryAtCaret(root)
    if (found && found.query === anchor?.query) return
    // At once, for the next key may be Enter. The menu stays where it opened.
    flushSync(() => {
      setAnchor(found && { ...(anchor ?? found), query: found.query })
      setChosen(0)
    })
  })

  const onKey = useStableCallback((event: KeyboardEvent) => {
    if (!commands.length || event.isComposing) return
    const step = (by: number) => () => setChosen((chosen + by + commands.length) % commands.length)
    const choose = () => run(commands[chosen]!)
    const act = { ArrowDown: step(1), ArrowUp: step(-1), Enter: choose, Tab: choose, Escape: close }[
      event.key
    ]
    if (!act) return
    event.preventDefault()
    flushSync(act)
  })

  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    root.addEventListener('input', follow, { signal })
    root.addEventListener('keydown', onKey, { signal, capture: true })
    root.addEventListener('focusout', () => setAnchor(undefined), { signal })
    document.addEventListener('selectionchange', follow, { signal })
    return () => listening.abort()
  }, [root, follow, onKey])

  useEffect(() => {
    if (!activeId) return
    root.setAttribute('aria-activedescendant', activeId)
    document.getElementById(activeId)?.scrollIntoView({ block: 'nearest' })
    return () => root.removeAttribute('aria-activedescendant')
  }, [root, activeId])

  if (!anchor || !commands.length) return null
  return (
    <Floating
      root={root}
      rectangle={() => new DOMRect(anchor.left, anchor.caretTop, 0, anchor.top - anchor.caretTop)}
      side="bottom"
      align="start"
      label="Commands"
      className="ui-menu docs-slash-menu"
      onEscape={close}
    >
      <div role="listbox" aria-label="Commands">
        {commands.map((command, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the keys stay with the text
          <div
            key={command.label}
            id={`${id}-${index}`}
            className="ui-menu-item"
            role="option"
            tabIndex={-1}
            aria-selected={index === chosen}
            data-highlighted={index === chosen ? '' : undefined}
            onPointerMove={() => setChosen(index)}
            onClick={() => run(command)}
          >
            <command.icon />
            <span className="ui-menu-words">{command.label}</span>
            {command.hint && <KeyCap>{command.hint}</KeyCap>}
          </div>
        ))}
      </div>
    </Floating>
  )
}
