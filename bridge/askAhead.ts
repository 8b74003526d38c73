/**
 * Sends the requests that a window's first drawing needs as soon as its document begins. Their answers are there when
 * the page's own scripts have loaded and ask for them.
 */
import type { Bridge } from './page'

export const askAhead = (bridge: Bridge): Bridge => ({
  ...bridge,
  listProjects: answeredAhead(bridge.listProjects),
  getWindowDraftOwner: answeredAhead(bridge.getWindowDraftOwner),
  listChatDrafts: answeredAhead(bridge.listChatDrafts),
})

/** Only the first call gets the early answer: for a later one it would be out of date. */
function answeredAhead<Answer>(ask: () => Promise<Answer>): () => Promise<Answer> {
  let ahead: Promise<Answer> | undefined = ask()
  // The first caller gets the failure.
  ahead.catch(() => {})
  return () => {
    const answer = ahead ?? ask()
    ahead = undefined
    return answer
  }
}
