/**
 * How panels keep track of their calls. Each call has an id, and only what carries an id in flight changes a panel: late
 * answers are dropped. An error stays until the next call begins.
 */

let lastId = 0
export const nextRequestId = (): number => ++lastId

export const withoutId = (ids: readonly number[], id: number): number[] => ids.filter(other => other !== id)

/** What a panel is doing. It can be busy and still show the error of a call that has failed already. */
export interface ActionState {
  isBusy: boolean
  error: string
  ids: readonly number[]
}

export const atRest: ActionState = { isBusy: false, error: '', ids: [] }

export type StatusActionState<Status> = ActionState & { status?: Status }

export type StatusActionEvent<Status> =
  | { type: 'status'; status: Status }
  | { type: 'begin' | 'finish'; id: number }
  | { type: 'failure'; id: number; message: string }

/** A status with actions that may overlap. */
export function statusActionReducer<Status>(
  state: StatusActionState<Status>,
  event: StatusActionEvent<Status>,
): StatusActionState<Status> {
  if (event.type === 'status') return { ...state, status: event.status }
  if (event.type === 'begin') return { ...state, isBusy: true, error: '', ids: [...state.ids, event.id] }
  if (!state.ids.includes(event.id)) return state
  if (event.type === 'failure') return { ...state, error: event.message }
  return { ...state, isBusy: false, ids: withoutId(state.ids, event.id) }
}

export interface ViewState<Value> {
  view: 'ready' | 'refreshing' | 'running' | 'approving'
  value?: Value
  ids: readonly number[]
}

export type ViewEvent<Value> =
  | { type: 'begin' | 'finish'; id: number }
  | { type: 'result'; id: number; value: Value }
  /** Known without a call: remembered, or pushed by the main process. */
  | { type: 'cached' | 'status'; value: Value }

export type ViewReducer = <Value>(state: ViewState<Value>, event: ViewEvent<Value>) => ViewState<Value>

const viewReducer =
  (busy: ViewState<unknown>['view'], { keepsValue = true } = {}): ViewReducer =>
  (state, event) => {
    if (!('id' in event)) return { ...state, value: event.value }
    if (event.type === 'begin')
      return { view: busy, value: keepsValue ? state.value : undefined, ids: [...state.ids, event.id] }
    if (!state.ids.includes(event.id)) return state
    if (event.type === 'result') return { ...state, value: event.value }
    return { ...state, view: 'ready', ids: withoutId(state.ids, event.id) }
  }

/** A usage figure, a status record, or one that the main process also pushes: the old one stays while it is read anew. */
export const statusViewReducer = viewReducer('refreshing')
/** A refresh that makes the old result void. */
export const refreshResultReducer = viewReducer('refreshing', { keepsValue: false })
export const runResultReducer = viewReducer('running')
export const approvalResultReducer = viewReducer('approving')
