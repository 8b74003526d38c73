import { useReducer } from 'react'
import { messageOf } from '../../../lib/base/errors'
import { actionStateReducer, IDLE } from './model/reducers'

/** One kind of action on the stage. Its work returns or throws the error. */
export function useAction() {
  const [state, tell] = useReducer(actionStateReducer, IDLE)

  async function run(work: () => Promise<string | undefined>): Promise<void> {
    const id = crypto.randomUUID()
    tell({ type: 'started', id })
    tell({ type: 'result', id, error: await work().catch(messageOf) })
    tell({ type: 'finished', id })
  }

  return { isWorking: state.kind === 'working', error: state.error, run }
}
