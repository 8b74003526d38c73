import { pluralize } from '../../../lib/base/text/pluralize'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import { plainErrorText } from '../../ui/plainErrorText'
import type { AutoAcceptNotice } from '../model/boardState'
import { withShortIds } from '../model/taskLines'
import { useBoardState } from './boardContext'

/** The foot of the board: whether all of it could be read, and what was done last. */
export function HealthLine() {
  const rows = useBoardState(state => state.rows)
  const notice = useBoardState(state => state.notice)
  const outcome = useBoardState(state => state.lastOutcome)
  const failures = rows.flatMap(({ project, error }) =>
    error ? `${project.name}: ${plainErrorText(error, 'Could not read its tasks.')}` : [],
  )
  const total = rows.reduce((sum, { projection }) => sum + (projection?.tasks?.length ?? 0), 0)
  return (
    <footer className="tasks-foot">
      <span
        data-task-health-errors={failures.length}
        data-state={failures.length > 0 ? 'error' : undefined}
        title={joinParts(
          rows.map(({ error }) => error),
          '\n',
        )}
      >
        {failures.join(' ') ||
          (rows.length > 0 && `${pluralize(total, 'task')} in ${pluralize(rows.length, 'project')}`)}
      </span>
      <span role="status">{notice && noticeText(notice)}</span>
      <span role="status" data-state={outcome?.state}>
        {withShortIds(outcome?.text)}
      </span>
    </footer>
  )
}

const noticeText = ({ accepted, skipped, failed }: AutoAcceptNotice): string =>
  joinParts([
    `Accepted ${pluralize(accepted, 'certified task')}`,
    skipped > 0 && `${skipped} skipped`,
    failed > 0 && `${failed} failed`,
  ])
