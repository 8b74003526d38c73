import { listOf, numberOf } from '../../../lib/base/json/fields'
import type { TaskPageContract, TaskProjectionTask } from '../../../types'

const PAGE_COMMANDS = ['page', 'step', 'chat', 'review_chat', 'human_accept']

/** The projection shortens tasks; a page has all of one. Fields that the page lacks stay as known. */
export function mergeTaskPage(known: TaskProjectionTask, page: TaskPageContract): TaskProjectionTask {
  const paged = page.task ?? {}
  const stage =
    page.stage?.current || paged.stage_current || paged.metadata?.stage || known.metadata?.stage || null
  const commands = mergeTaskPageCommands(known, page)
  const recent = listOf(page.chat?.recent_messages)
  return {
    ...known,
    ...paged,
    id: String(paged.id || known.id),
    title: String(paged.title || known.title),
    status: String(paged.status || known.status),
    ref: paged.ref || known.ref || null,
    legacy_ref: paged.legacy_ref || known.legacy_ref || null,
    display_id: paged.display_id || paged.ref || known.display_id || null,
    tag: paged.tag ?? known.tag ?? null,
    claimed_by: paged.claimed_by ?? known.claimed_by ?? null,
    assigned_to: paged.assigned_to ?? known.assigned_to ?? null,
    latest_event_type: paged.latest_event_type ?? known.latest_event_type ?? null,
    column: paged.column ?? known.column ?? null,
    objective: paged.objective || page.goal?.text || known.objective || null,
    current_version: numberOf(paged.current_version) ?? known.current_version,
    updated_at: numberOf(paged.updated_at) ?? known.updated_at,
    stage_current: stage,
    next_action: page.stage?.next_action || paged.next_action || known.next_action || null,
    api: page.api || paged.api || known.api || null,
    commands,
    metadata: {
      ...known.metadata,
      ...paged.metadata,
      stage,
      task_goal: page.goal?.text || paged.metadata?.task_goal || known.metadata?.task_goal || null,
      task_page_schema: page.schema,
      task_page_step_command: commands.step || null,
    },
    review: page.review ? { ...known.review, ...page.review } : known.review || null,
    messages: recent.length > 0 ? recent : listOf(paged.messages ?? known.messages),
    events: listOf(paged.events ?? known.events),
  }
}

function mergeTaskPageCommands(known: TaskProjectionTask, { task, actions }: TaskPageContract) {
  const commands = { ...known.commands, ...task?.commands }
  for (const name of PAGE_COMMANDS)
    commands[name] =
      actions?.[`${name}_command`] ||
      actions?.[name] ||
      task?.commands?.[name] ||
      known.commands?.[name] ||
      null
  return commands
}
