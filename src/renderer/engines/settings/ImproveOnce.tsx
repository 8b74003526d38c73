import { pluralize } from '../../../lib/base/text/pluralize'
import type { LocalCodexImproveResult } from '../../../types'
import { useActiveProject, useWorkbench } from '../../frame'
import { AddProjectButton } from '../../projects/AddProjectButton'
import { Command, Note, Row, type Tone, useCopy, useStatusActions } from '../../settings'
import { Button } from '../../ui'

const OUTCOMES: Record<string, [Tone, string]> = {
  candidate_ready: ['success', 'A change is ready for review'],
  no_change: ['neutral', 'Codex found nothing to change'],
  blocked: ['warning', 'The run could not begin'],
}

const FAILED_GATES: Record<string, string> = {
  codex: 'Codex did not finish',
  diff_check: 'The change has stray white space or conflict markers',
  verifier: 'The change did not pass the project’s checks',
}

/** Lets Codex try one improvement of the active project, and tells how the last try went. */
export function ImproveOnce({ latest }: { latest: LocalCodexImproveResult | null | undefined }) {
  const { bridge } = useWorkbench()
  const project = useActiveProject()
  const { status: run, error, isBusy, setStatus, act } = useStatusActions<LocalCodexImproveResult>()

  async function improve(): Promise<void> {
    const result = await bridge.runLocalCodexImprovement({ projectPath: project?.path })
    if (result.ok === false) throw new Error(result.error)
    setStatus(result)
  }

  const shown = run ?? latest
  return (
    <>
      <Row
        title="Improve with Codex"
        detail={
          project?.path
            ? `One small change to a copy of ${project.name}, for you to review. It can take ten minutes.`
            : 'Open a project on this computer first.'
        }
        controls={
          project?.path ? (
            <Button
              busy={isBusy}
              busyLabel="Improving…"
              onClick={() => act(improve, 'The run could not be recorded.')}
            >
              Improve once
            </Button>
          ) : (
            <AddProjectButton />
          )
        }
      >
        <Note tone="danger">{error}</Note>
      </Row>
      {shown && <LastRun run={shown} />}
    </>
  )
}

function LastRun({ run }: { run: LocalCodexImproveResult }) {
  const { status, failedGate = '', projectPath, worktreePath, createdAt, reviewableFilesChanged: files } = run
  const { copiedKey, copy } = useCopy()
  const [tone, title] = OUTCOMES[status] ?? ['danger', FAILED_GATES[failedGate] ?? 'The run failed']
  const facts = [
    projectPath?.split('/').at(-1),
    files && `${pluralize(files, 'file')} changed`,
    createdAt && new Date(createdAt).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' }),
  ]
  return (
    <Row
      dot={tone}
      title={title}
      detail={facts.filter(Boolean).join(' · ')}
      controls={
        worktreePath && (
          <Button onClick={() => copy(worktreePath, worktreePath)}>
            {copiedKey === worktreePath ? 'Copied' : 'Copy path'}
          </Button>
        )
      }
    >
      <Note title={run.error}>{status !== 'no_change' && run.error?.slice(-400)}</Note>
      {worktreePath && <Command>{worktreePath}</Command>}
    </Row>
  )
}
