import { Plus, X } from 'lucide-react'
import type { DataBlockEdit } from '../../../../../lib/docs/blocks/dataBlockEdit'
import { Button, IconButton, TextField } from '../../../../ui'

type TextName = 'title' | 'caption' | 'unit' | 'value' | 'max'

const TEXT_FIELDS: Record<DataBlockEdit['lang'], Partial<Record<TextName, string>>> = {
  metric: { title: 'Label', value: 'Value' },
  gauge: { title: 'Label', value: 'Value', max: 'Maximum', caption: 'Caption' },
  graph: { title: 'Title', caption: 'Caption' },
  image: { title: 'Description', value: 'Path or address', caption: 'Caption' },
  chart: { title: 'Title', caption: 'Caption', unit: 'Unit' },
  fleet: { title: 'Title', value: 'Spent', max: 'Budget' },
}

const CHART_KINDS = { bar: 'Bars', line: 'Line', area: 'Area', donut: 'Donut' }
const POINT = { label: 'Label', value: 'Value' }
const FLEET_ROW = { name: 'Name', status: 'Status' }

interface Props {
  edit: DataBlockEdit
  onChange: (change: Partial<DataBlockEdit>) => void
}

export function DataFields({ edit, onChange }: Props) {
  const fields = Object.entries(TEXT_FIELDS[edit.lang]) as [TextName, string][]
  return (
    <div className="docs-data-fields">
      {fields.map(([name, label]) => (
        <TextField
          key={name}
          label={label}
          name={name}
          autoComplete="off"
          value={edit[name]}
          onChange={event => onChange({ [name]: event.target.value })}
        />
      ))}
      {edit.lang === 'chart' && <ChartFields edit={edit} onChange={onChange} />}
      {edit.lang === 'fleet' && (
        <>
          <Rows
            legend="Agents"
            columns={FLEET_ROW}
            rows={edit.agents}
            onChange={agents => onChange({ agents })}
          />
          <Rows legend="Jobs" columns={FLEET_ROW} rows={edit.jobs} onChange={jobs => onChange({ jobs })} />
        </>
      )}
    </div>
  )
}

function ChartFields({ edit: { chartType, seriesGroups: groups }, onChange }: Props) {
  const change = (at: number, part: Partial<(typeof groups)[number]>) =>
    onChange({ seriesGroups: groups.with(at, { ...groups[at]!, ...part }) })
  const addSeries = () =>
    onChange({
      seriesGroups: [
        ...groups,
        { name: '', rows: groups[0]!.rows.map(({ label }) => ({ label, value: '' })) },
      ],
    })
  return (
    <>
      <label>
        Kind
        <select
          className="apps-input"
          value={chartType}
          onChange={event => onChange({ chartType: event.target.value })}
        >
          {Object.entries(CHART_KINDS).map(([kind, name]) => (
            <option key={kind} value={kind}>
              {name}
            </option>
          ))}
        </select>
      </label>
      {groups.map(({ name, rows }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: it has only its place, and no state of its own
        <div key={at}>
          {groups.length > 1 && (
            <TextField
              label={`Series ${at + 1}`}
              value={name}
              onChange={event => change(at, { name: event.target.value })}
            />
          )}
          <Rows
            legend="Values"
            columns={POINT}
            rows={rows}
            onChange={changed => change(at, { rows: changed })}
          />
        </div>
      ))}
      <div className="apps-row">
        <Button size="small" onClick={addSeries}>
          Add a series
        </Button>
        {groups.length > 1 && (
          <Button size="small" onClick={() => onChange({ seriesGroups: groups.slice(0, -1) })}>
            Remove the last series
          </Button>
        )}
      </div>
    </>
  )
}

interface RowsProps<Key extends string> {
  legend: string
  columns: Record<Key, string>
  rows: Record<NoInfer<Key>, string>[]
  onChange: (rows: Record<NoInfer<Key>, string>[]) => void
}

function Rows<Key extends string>({ legend, columns, rows, onChange }: RowsProps<Key>) {
  const keys = Object.keys(columns) as Key[]
  const emptyRow = Object.fromEntries(keys.map(key => [key, ''])) as Record<Key, string>
  return (
    <fieldset>
      <legend>{legend}</legend>
      {rows.map((row, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: it has only its place, and no state of its own
        <div key={at}>
          {keys.map(key => (
            <TextField
              key={key}
              label={`${columns[key]} ${at + 1}`}
              hidesLabel
              placeholder={columns[key]}
              value={row[key]}
              onChange={event => onChange(rows.with(at, { ...row, [key]: event.target.value }))}
            />
          ))}
          <IconButton
            label={`Remove row ${at + 1}`}
            icon={<X />}
            onClick={() => onChange(rows.toSpliced(at, 1))}
          />
        </div>
      ))}
      <Button look="quiet" size="small" icon={<Plus />} onClick={() => onChange([...rows, emptyRow])}>
        Add a row
      </Button>
    </fieldset>
  )
}
