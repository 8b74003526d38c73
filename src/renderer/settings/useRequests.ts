import { useCallback, useReducer } from 'react'
import {
  atRest,
  nextRequestId,
  type StatusActionState,
  statusActionReducer,
  type ViewReducer,
  type ViewState,
} from './requests'
import { thrownText } from './thrownText'

/** A value that a panel asks for. `failed` makes one of a rejection, so that the panel always has something to say. */
export function useRequestView<Value>(reducer: ViewReducer) {
  const [{ view, value }, dispatch] = useReducer(reducer<Value>, {
    view: 'ready',
    ids: [],
  } as ViewState<Value>)
  const run = useCallback(async (call: () => Promise<Value>, failed: (error: unknown) => Value) => {
    const id = nextRequestId()
    dispatch({ type: 'begin', id })
    dispatch({ type: 'result', id, value: await call().catch(failed) })
    dispatch({ type: 'finish', id })
  }, [])
  return { value, isBusy: view !== 'ready', run }
}

/** A status with actions. What an action throws becomes the panel's error. */
export function useStatusActions<Status>() {
  const [state, dispatch] = useReducer(statusActionReducer<Status>, atRest as StatusActionState<Status>)
  const setStatus = useCallback((status: Status) => dispatch({ type: 'status', status }), [])
  const act = useCallback(async (action: () => Promise<unknown>, fallback: string) => {
    const id = nextRequestId()
    dispatch({ type: 'begin', id })
    await action().catch(error => dispatch({ type: 'failure', id, message: thrownText(error, fallback) }))
    dispatch({ type: 'finish', id })
  }, [])
  return { ...state, setStatus, act }
}
