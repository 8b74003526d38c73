import { RotateCw, Search } from 'lucide-react'
import { type ComponentProps, type FormEvent, useMemo, useState } from 'react'
import { pluralize } from '../../../../lib/base/text/pluralize'
import type { AppColumn, AppTable, AppTableRow } from '../../../../types'
import { Button, TextField } from '../../../ui'
import { typedSince } from '../../../ui/typedSince'
import { Dot } from '../cards/Dot'
import { Board } from '../items'
import { type ScreenCallbacks, useScreenHost } from '../screenHost'
import { useSubmit } from '../useSubmit'
import { TableGrid } from './TableGrid'
import { type TableChoices, tableAsChosen } from './tableRows'
import './table.css'

export function TableBlock({ table, memoKey }: { table: AppTable; memoKey: string }) {
  const { tableMemo, onMakeView, onRefresh } = useScreenHost()
  const [choices, setChoices] = useState(() => tableMemo.get(memoKey) ?? { mode: table.mode, filter: '' })
  function choose(change: Partial<TableChoices>) {
    const next = { ...(tableMemo.get(memoKey) ?? choices), ...change }
    tableMemo.set(memoKey, next)
    setChoices(next)
  }
  const chooseView = (view?: string) => choose({ view, sort: undefined, status: undefined })
  const { view, sort, counts, columns, rows } = useMemo(() => tableAsChosen(table, choices), [table, choices])
  const hasStatuses = table.statuses.length > 0

  return (
    <div className="apps-table" data-app-table="">
      <div className="apps-row">
        <TextField
          className="apps-table-filter"
          label="Filter rows"
          hidesLabel
          placeholder="Filter"
          icon={<Search />}
          value={choices.filter}
          onChange={event => choose({ filter: event.target.value })}
        />
        <span className="apps-caption apps-table-count" role="status">
          {rows.length.toLocaleString()} of {table.rows.length.toLocaleString()}
        </span>
        {hasStatuses &&
          (['table', 'board'] as const).map(mode => (
            <Chip key={mode} isChosen={choices.mode === mode} onClick={() => choose({ mode })}>
              {mode === 'table' ? 'Table' : 'Board'}
            </Chip>
          ))}
        {onRefresh && (
          <Button look="quiet" size="small" icon={<RotateCw />} onClick={() => onRefresh()}>
            Reload
          </Button>
        )}
      </div>
      {table.ask && onMakeView && <MakeList {...table.ask} onMakeView={onMakeView} onMade={chooseView} />}
      {table.views.length > 0 && (
        <fieldset className="apps-row" aria-label="Saved lists">
          <Chip isChosen={!view} onClick={() => chooseView()}>
            All
          </Chip>
          {table.views.map(({ slug, name }) => (
            <Chip key={slug} isChosen={slug === view?.slug} onClick={() => chooseView(slug)}>
              {name}
            </Chip>
          ))}
        </fieldset>
      )}
      {hasStatuses && (
        <fieldset className="apps-row" aria-label="Status">
          {table.statuses.map(({ id, label, accent }) => (
            <Chip
              key={id}
              isChosen={id === choices.status}
              onClick={() => choose({ status: id === choices.status ? undefined : id })}
            >
              <Dot color={accent} />
              {label} <small>{(counts.get(id) ?? 0).toLocaleString()}</small>
            </Chip>
          ))}
        </fieldset>
      )}
      {hasStatuses && choices.mode === 'board' ? (
        <Board columns={boardColumns(table, rows)} />
      ) : (
        <TableGrid
          table={table}
          columns={columns}
          rows={rows}
          sort={sort}
          showsNotes={view?.showNotes ?? false}
          onSort={chosen => choose({ sort: chosen })}
        />
      )}
      {table.note && <div className="apps-caption">{table.note}</div>}
    </div>
  )
}

const Chip = ({ isChosen, ...rest }: { isChosen: boolean } & ComponentProps<'button'>) => (
  <button type="button" className="apps-chip" aria-pressed={isChosen} {...rest} />
)

interface MakeListProps {
  placeholder?: string
  onMakeView: NonNullable<ScreenCallbacks['onMakeView']>
  onMade: (slug: string) => void
}

function MakeList({ placeholder, onMakeView, onMade }: MakeListProps) {
  const [words, setWords] = useState('')
  const { isWorking, submit, statusLine } = useSubmit("Couldn't make that list.")

  function make(event: FormEvent) {
    event.preventDefault()
    if (!words.trim()) return
    void submit(async () => {
      const { ok, slug, name, count, error } = await onMakeView(words.trim())
      if (!ok || !slug) throw new Error(error)
      setWords(now => typedSince(words, now))
      onMade(slug)
      const size = typeof count === 'number' ? ` — ${pluralize(count, 'contact')}` : ''
      return `Saved "${name || slug}"${size}.`
    })
  }

  return (
    <form className="apps-row apps-table-ask" onSubmit={make}>
      <TextField
        label="Describe a list"
        hidesLabel
        placeholder={placeholder}
        value={words}
        onChange={event => setWords(event.target.value)}
      />
      <Button type="submit" busy={isWorking} busyLabel="Making…">
        Make a list
      </Button>
      {statusLine}
    </form>
  )
}

/** Rows with an unknown status get a column too, or they would be counted but not shown. */
function boardColumns({ statuses, columns }: AppTable, rows: AppTableRow[]): AppColumn[] {
  const column = (title: string, accent: string | null, holds: (row: AppTableRow) => boolean) => ({
    title,
    accent,
    items: rows.filter(holds).map(({ id, cells, sub }) => ({
      id,
      title: cells[columns[0]!.key] || id,
      subtitle: sub,
      accent: null,
    })),
  })
  const others = column('No status', null, row => !statuses.some(({ id }) => id === row.status))
  return [
    ...statuses.map(({ id, label, accent = null }) => column(label, accent, row => row.status === id)),
    ...(others.items.length > 0 ? [others] : []),
  ]
}
