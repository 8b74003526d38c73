import { CircleAlert, CircleCheck, CircleStop } from 'lucide-react'
import { hasEnded } from '../../lib/pains/fixRuns/stages'
import type { NativeProblemRun } from '../../types'
import { labelled, lines } from '../chat/prompts/promptText'
import type { MessageRowProps } from '../chat/thread/message/MessageRow'
import { Button, Card, Disclosure, Spinner } from '../ui'
import './appBuildCard.css'
import { appStageLine } from './runMessage'
import { useBuiltApp } from './useBuiltApp'

export function AppBuildCard({ message }: MessageRowProps) {
  const run = message.meta!.nativeProblemRun!
  const { runId, stage, commit, updatedAt, sourceThreadId, buildEngine, reviewEngine } = run
  return (
    <Card className="pains-app-build" aria-label="App build">
      <BuildState key={[runId, stage, commit, updatedAt, sourceThreadId].join()} run={run} />
      <Disclosure heading="Build details">
        <p>
          {lines(
            run.message,
            labelled('Build: ', buildEngine),
            labelled('Review: ', reviewEngine),
            labelled('Commit: ', commit),
          )}
        </p>
      </Disclosure>
    </Card>
  )
}

function BuildState({ run }: { run: NativeProblemRun }) {
  const { app, error, isChecking, open, stop } = useBuiltApp(run)
  const isRunning = !hasEnded(run)
  const hasFailed = run.stage === 'blocked' || run.stage === 'stopped'
  const Icon = app ? CircleCheck : run.stage === 'stopped' ? CircleStop : CircleAlert
  return (
    <header data-ready={Boolean(app)}>
      {isRunning || isChecking ? <Spinner /> : <Icon aria-hidden />}
      <div role="status">
        <strong>{isChecking ? 'Checking' : appStageLine(run, Boolean(app))}</strong>
        <p>{error || (hasFailed && run.message) || app?.name || 'You can keep chatting.'}</p>
      </div>
      {app && (
        <Button look="primary" size="small" disabled={isChecking} onClick={open}>
          Open app
        </Button>
      )}
      {isRunning && (
        <Button size="small" onClick={stop}>
          Stop build
        </Button>
      )}
    </header>
  )
}
