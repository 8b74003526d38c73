import { Plug, RefreshCw } from 'lucide-react'
import { useStore } from 'zustand'
import type { AcpConnectionStatus } from '../../../types'
import { Button, EmptyState } from '../../ui'
import type { EngineTests } from './engineTests'
import {
  connectedEngineName,
  isConnected,
  lastRefreshText,
  latencyText,
  statusMeaning,
  statusText,
} from './engineTexts'
import './enginesView.css'

export interface EnginesViewProps {
  tests: EngineTests
  /** Absent as long as nobody knows. */
  status: AcpConnectionStatus | undefined
  projectPath?: string
}

/** The agents that are connected, and whether they answer. */
export function EnginesView({ tests, status, projectPath }: EnginesViewProps) {
  const { isBusy, results, checkedAt, error } = useStore(tests.state)
  const engines = Object.entries(status?.connectedEngines ?? {})
  const refresh = (
    <Button
      icon={<RefreshCw />}
      busy={isBusy}
      busyLabel="Refreshing…"
      onClick={() => tests.refreshEngineTests(projectPath, status)}
    >
      Refresh
    </Button>
  )
  return (
    <section className="engines-view" aria-label="Engines">
      <header>
        <h1>Engines</h1>
        <span>{lastRefreshText(checkedAt, Date.now())}</span>
        {engines.length > 0 && refresh}
      </header>
      {error && <p role="alert">{error}</p>}
      {engines.length === 0 ? (
        <EmptyState icon={<Plug />} title="No connected engines" action={refresh}>
          Engines show here once their agents are set up on this computer.
        </EmptyState>
      ) : (
        <ul>
          {engines.map(([id, engine]) => (
            <li key={id}>
              <div>
                <strong>{connectedEngineName(id, engine.label as string | undefined)}</strong>
                <small>{statusMeaning(engine.status)}</small>
              </div>
              <span>{results[id] && latencyText(results[id].latencyMs)}</span>
              <span data-connected={isConnected(engine.status) || undefined}>
                {statusText(engine.status)}
              </span>
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}
