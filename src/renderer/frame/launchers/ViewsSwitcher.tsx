import { AppWindow, Check, ChevronDown } from 'lucide-react'
import { Popover } from 'radix-ui'
import { type KeyboardEvent, useEffect, useState } from 'react'
import { Button } from '../../ui'
import type { MainView } from '../mainView'
import type { ViewEntry } from './offeredViews'

interface ViewsSwitcherProps {
  entries: readonly ViewEntry[]
  current: MainView
  onPick: (view: MainView) => void
}

export function ViewsSwitcher({ entries, current, onPick }: ViewsSwitcherProps) {
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    if (!isOpen) return
    const shown = new AbortController()
    for (const type of ['resize', 'blur'])
      window.addEventListener(type, () => setOpen(false), { signal: shown.signal })
    return () => shown.abort()
  }, [isOpen])

  function onKeyDown(event: KeyboardEvent): void {
    const buttons = [...event.currentTarget.querySelectorAll('button')]
    const at = buttons.indexOf(event.target as HTMLButtonElement)
    const next = { ArrowDown: (at + 1) % buttons.length, ArrowUp: at - 1, Home: 0, End: -1 }[event.key]
    const leaves = event.key === 'Tab' && at === (event.shiftKey ? 0 : buttons.length - 1)
    if (next !== undefined) buttons.at(next)?.focus()
    else if (leaves) setOpen(false)
    else return
    event.preventDefault()
  }

  return (
    <Popover.Root open={isOpen} onOpenChange={setOpen}>
      <Popover.Trigger asChild>
        <Button
          look="quiet"
          className="frame-views-button"
          icon={<AppWindow />}
          aria-label="Views"
          data-surface-switcher="true"
          onKeyDown={({ key }) => key === 'ArrowDown' && setOpen(true)}
        >
          Views <ChevronDown />
        </Button>
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content
          className="ui-float ui-menu frame-views-menu"
          role="group"
          aria-label="Views"
          align="end"
          sideOffset={6}
          collisionPadding={8}
          data-surface-switcher-menu=""
          data-native-page-overlay=""
          onKeyDown={onKeyDown}
        >
          {entries.map(({ view, label, Icon }) => (
            <Popover.Close
              key={view}
              className="ui-menu-item"
              aria-pressed={view === current}
              onClick={() => onPick(view)}
            >
              <Icon />
              <span className="ui-menu-words">{label}</span>
              {view === current && <Check />}
            </Popover.Close>
          ))}
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  )
}
