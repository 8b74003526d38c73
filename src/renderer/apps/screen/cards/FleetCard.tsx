import { isPresent, textForm } from '../../../../lib/apps/screen/rawValues'
import { type Fields, finiteNumber, listOf } from '../../../../lib/base/json/fields'
import { isRecord } from '../../../../lib/base/json/json'
import { pluralize } from '../../../../lib/base/text/pluralize'
import { Dot } from './Dot'

const MOST_ROWS = 50

const STATUS_COLORS = new Map([
  ['working', '#f0a13a'],
  ['running', '#f0a13a'],
  ['done', '#34d399'],
  ['ready', '#34d399'],
  ['waiting', '#5aa9e6'],
  ['queued', '#5aa9e6'],
  ['needs you', '#b58af0'],
  ['blocked', '#fb7185'],
  ['failed', '#fb7185'],
  ['error', '#fb7185'],
])

type FleetRow = ReturnType<typeof fleetRows>[number]

/** Agents, jobs and spend at a glance. Null if the config has none of them. */
export function FleetCard({ config }: { config: Fields }) {
  const agents = fleetRows(config.agents, ['name'], 'task')
  const jobs = fleetRows(config.jobs, ['label', 'name'], 'detail')
  const summary = [
    tally(agents, 'agent', 'working'),
    tally(jobs, 'job', 'running'),
    costLine(config.cost),
  ].filter(Boolean)
  if (summary.length === 0) return null
  return (
    <div className="apps-card apps-fleet" data-fleet="">
      <div className="apps-card-header">
        <span className="apps-card-title">{textForm(config.title).slice(0, 80) || 'Fleet'}</span>
        <span className="apps-caption">{summary.join(' · ')}</span>
      </div>
      <Rows heading="Agents" rows={agents} />
      <Rows heading="Jobs" rows={jobs} />
    </div>
  )
}

const Rows = ({ heading, rows }: { heading: string; rows: FleetRow[] }) =>
  rows.length > 0 && (
    <div>
      <div className="apps-caption">{heading}</div>
      {rows.map(({ name, detail, progress, status }, index) => (
        <div key={index} data-fleet-row="">
          <Dot color={STATUS_COLORS.get(status)} />
          <b>{name}</b>
          {detail && <span className="apps-fleet-detail">{detail}</span>}
          {progress !== null && <span className="apps-caption">{Math.round(progress)}%</span>}
          <span className="apps-badge">{status}</span>
        </div>
      ))}
    </div>
  )

function fleetRows(list: unknown, nameKeys: [string, ...string[]], detailKey: string) {
  return listOf(list)
    .map(item => (isRecord(item) ? item : { [nameKeys[0]]: item }))
    .map(item => {
      const progress = finiteNumber(item.progress)
      return {
        name: (nameKeys.map(key => textForm(item[key]).trim()).find(Boolean) ?? '').slice(0, 60),
        detail: textForm(item[detailKey]).slice(0, 120),
        status: textForm(item.status).slice(0, 24).toLowerCase() || 'idle',
        progress: progress && Math.min(100, Math.max(0, progress)),
      }
    })
    .filter(({ name }) => name)
    .slice(0, MOST_ROWS)
}

function tally(rows: FleetRow[], noun: string, busyWord: string): string {
  if (rows.length === 0) return ''
  const busy = rows.filter(({ status }) => status === 'working' || status === 'running').length
  return `${pluralize(rows.length, noun)}${busy ? ` · ${busy} ${busyWord}` : ''}`
}

function costLine(cost: unknown): string {
  const { spent, budget } = isRecord(cost) ? cost : { spent: cost, budget: undefined }
  if (!isPresent(budget)) return money(spent)
  return isPresent(spent) ? `${money(spent)} of ${money(budget)}` : `${money(budget)} budget`
}

function money(amount: unknown): string {
  const number = finiteNumber(amount)
  return number === null
    ? textForm(amount).slice(0, 24)
    : `$${number.toFixed(Number.isInteger(number) ? 0 : 2)}`
}
