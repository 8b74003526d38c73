import { ChevronLeft, ChevronRight, Plus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useStore } from 'zustand'
import { Button, IconButton, TextField } from '../../ui'
import { DeskChatToggle } from '../LifeAppFrame'
import type { Calendar } from './model/calendar'
import { isWithinReach, turnPage, weeksShown } from './model/days'
import { formatEventTimeRange, monthsLabel } from './model/labels'
import { parseQuickEventText } from './model/quickAdd'

const MODES = [
  ['week', 'Week'],
  ['month', 'Month'],
] as const

export function CalendarToolbar({ calendar }: { calendar: Calendar }) {
  const { mode, focus, isLoading } = useStore(calendar.state)
  const week = weeksShown(focus, 'week').flat()

  function turning(pages: number) {
    const next = turnPage(focus, mode, pages)
    const days = weeksShown(next, mode).flat()
    return {
      disabled: !isWithinReach(pages < 0 ? days.at(-1)! : days[0]!, new Date()),
      onClick: () => calendar.turnTo({ focus: next }),
    }
  }

  return (
    <header className="integrations-calendar-toolbar">
      <nav aria-label="Dates">
        <IconButton label={`Previous ${mode}`} icon={<ChevronLeft />} {...turning(-1)} />
        <Button look="quiet" onClick={() => calendar.turnTo({ focus: new Date() })}>
          Today
        </Button>
        <IconButton label={`Next ${mode}`} icon={<ChevronRight />} {...turning(1)} />
      </nav>
      {/* After the arrows, which so stay under the pointer when its length changes. */}
      <h1>{mode === 'week' ? monthsLabel(week[0]!, week[6]!) : monthsLabel(focus, focus)}</h1>
      <QuickAdd onAdd={calendar.quickAdd} />
      <div className="integrations-calendar-modes">
        {MODES.map(([name, label]) => (
          <Button
            key={name}
            look="quiet"
            aria-pressed={name === mode}
            data-calendar-view-switch={name}
            onClick={() => calendar.turnTo({ mode: name })}
          >
            {label}
          </Button>
        ))}
      </div>
      <IconButton
        label="Refresh calendar"
        icon={<RefreshCw />}
        aria-busy={isLoading}
        onClick={calendar.refresh}
      />
      <IconButton label="New event" icon={<Plus />} look="primary" onClick={() => calendar.newEventOn()} />
      <DeskChatToggle desk="calendar" />
    </header>
  )
}

function QuickAdd({ onAdd }: { onAdd: (text: string) => void }) {
  const [text, setText] = useState('')
  const understood = text.trim() && parseQuickEventText(text, new Date())
  return (
    <form
      className="integrations-calendar-quick"
      onSubmit={event => {
        event.preventDefault()
        if (understood) onAdd(text)
        setText('')
      }}
    >
      <TextField
        label="Quick add"
        hidesLabel
        placeholder="Add: Lunch tomorrow at 1"
        maxLength={300}
        value={text}
        hint={understood && `${understood.summary} · ${formatEventTimeRange(understood)}`}
        onChange={({ target }) => setText(target.value)}
      />
    </form>
  )
}
