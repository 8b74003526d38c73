/** The steps of letting a teammate go: its open work is checked first, and what can't be undone is confirmed by name. */
import type { ArchivedTeamMember, ArchiveProjectMemberResult } from '../../../types'
import { failureText, plainErrorText } from '../../ui/plainErrorText'

export type OpenTasks = readonly { id: string; title: string }[]

/** What became of the tasks that the teammate still owned. Bringing it back doesn't change that. */
export type TasksWent = 'stop' | 'reassign'

type Stage =
  | { kind: 'closed' | 'checking' | 'waiting' }
  | { kind: 'ready'; tasks: OpenTasks }
  | { kind: 'failed'; message: string }
  | { kind: 'archived'; entry: ArchivedTeamMember; tasksWent?: TasksWent; wasOpen: boolean }

interface Lasting {
  request: 'idle' | 'working'
  confirmation:
    | { kind: 'none' }
    | { kind: 'delete'; entry: ArchivedTeamMember; text: string }
    | { kind: 'uninstall'; text: string }
  error: string
  retryCount: number
}

export type TeammatePanelState = Stage & Lasting

export type TeammatePanelAction =
  | {
      type: 'open' | 'close' | 'retry' | 'refresh' | 'begin' | 'finish' | 'restored' | 'uninstall' | 'cancel'
    }
  | { type: 'checked' | 'tasks'; tasks: OpenTasks }
  | { type: 'checkFailed' | 'error'; message: string }
  | { type: 'archived'; entry: ArchivedTeamMember; tasksWent?: TasksWent }
  | { type: 'delete'; entry: ArchivedTeamMember }
  | { type: 'confirm'; text: string }

export const closedPanel: TeammatePanelState = {
  kind: 'closed',
  request: 'idle',
  confirmation: { kind: 'none' },
  error: '',
  retryCount: 0,
}

/** An action that doesn't fit the state changes nothing, which makes late answers harmless. */
export const teammatePanelReducer = (state: TeammatePanelState, action: TeammatePanelAction) =>
  nextPanel(state, action) || state

function nextPanel(state: TeammatePanelState, action: TeammatePanelAction): TeammatePanelState | false {
  const { kind, request, confirmation, error, retryCount } = state
  const to = (stage: Stage, change?: Partial<Lasting>) => ({
    request,
    confirmation,
    error,
    retryCount,
    ...stage,
    ...change,
  })
  const check = (change?: Partial<Lasting>) => to({ kind: 'checking' }, { error: '', ...change })
  const isOpen = kind !== 'closed' && kind !== 'archived'
  const isIdle = request === 'idle'
  switch (action.type) {
    case 'open':
      return kind === 'closed' && check()
    case 'close':
      return isOpen && to({ kind: 'closed' }, { error: kind === 'failed' ? state.message : error })
    case 'retry':
      return kind === 'failed' && check({ retryCount: retryCount + 1 })
    case 'refresh':
      return isOpen && check()
    case 'checked':
      return isOpen && kind !== 'failed' && to({ kind: 'ready', tasks: action.tasks })
    case 'tasks':
      return isOpen && to({ kind: 'ready', tasks: action.tasks })
    case 'checkFailed':
      if (kind === 'ready') return { ...state, error: action.message }
      return isOpen && kind !== 'failed' && to({ kind: 'failed', message: action.message })
    case 'begin':
      return isIdle && { ...state, request: 'working', error: '' }
    case 'finish':
      return !isIdle && { ...state, request: 'idle' }
    case 'error':
      return kind === 'failed' ? { ...state, message: action.message } : { ...state, error: action.message }
    case 'archived':
      return (
        !isIdle &&
        to({
          kind: 'archived',
          entry: action.entry,
          tasksWent: action.tasksWent,
          wasOpen: kind !== 'closed',
        })
      )
    case 'restored':
      return kind === 'archived' && to({ kind: state.wasOpen ? 'checking' : 'closed' })
    case 'delete':
      return isIdle && { ...state, confirmation: { kind: 'delete', entry: action.entry, text: '' } }
    case 'uninstall':
      return isIdle && { ...state, confirmation: { kind: 'uninstall', text: '' } }
    case 'confirm':
      return (
        confirmation.kind !== 'none' && { ...state, confirmation: { ...confirmation, text: action.text } }
      )
    case 'cancel':
      return confirmation.kind !== 'none' && { ...state, confirmation: { kind: 'none' } }
  }
}

export type ArchiveOutcome = { kind: 'archived' | 'needsChoice' } | { kind: 'failed'; error: string }

/** Work that the teammate still holds is no failure: the person is asked what becomes of it. */
export async function archiveTeammate(
  { slug, name }: { slug: string; name: string },
  archive: (slug: string, options: { name: string }) => Promise<ArchiveProjectMemberResult>,
  openChoice: (slug: string) => void,
): Promise<ArchiveOutcome> {
  const answer = await archive(slug, { name }).catch(
    (thrown): ArchiveProjectMemberResult => ({ ok: false, error: failureText(thrown) }),
  )
  if (answer.ok) return { kind: 'archived' }
  if (!answer.tasks?.length && !/\bactive work\b/i.test(answer.error ?? ''))
    return { kind: 'failed', error: plainErrorText(answer.error, 'Could not archive the teammate.') }
  openChoice(slug)
  return { kind: 'needsChoice' }
}
