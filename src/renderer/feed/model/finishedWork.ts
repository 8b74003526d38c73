/** The results on the shelf, a page at a time. Only the newest load counts. */
import { createStore } from 'zustand/vanilla'
import { type FinishedPages, withFinishedPage } from '../../../lib/feed/view/state/shelf'
import type { FeedClient } from '../client/feedClient'

interface FinishedWork extends FinishedPages {
  loading: boolean
  failure: { message: string; cursor: string | null } | null
}

export function createFinishedWorkLoader(client: Pick<FeedClient, 'list'>) {
  const state = createStore<FinishedWork>(() => ({
    cards: [],
    cursor: null,
    paged: false,
    loading: false,
    failure: null,
  }))
  let generation = 0

  async function load(cursor: string | null = null): Promise<void> {
    if (cursor && state.getState().loading) return
    const own = ++generation
    state.setState({ loading: true, failure: null })
    const result = await client.list('done', cursor)
    if (own !== generation) return
    if (result.ok)
      state.setState(known => ({ ...withFinishedPage(known, result.data, cursor !== null), loading: false }))
    else
      state.setState({
        loading: false,
        failure: { message: result.error.message || 'Could not load finished work.', cursor },
      })
  }

  function more(): Promise<void> {
    const { failure, cursor } = state.getState()
    return load(failure ? failure.cursor : cursor)
  }

  return { state, load, more }
}
