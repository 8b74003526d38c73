/**
 * What a window's first drawing waits for is asked as its document begins. The answers are there when the page's own
 * scripts have loaded and ask for them.
 */
import type { Bridge } from './page'

export const askAhead = (bridge: Bridge): Bridge => ({
  ...bridge,
  listProjects: answeredAhead(bridge.listProjects),
  getWindowDraftOwner: answeredAhead(bridge.getWindowDraftOwner),
  listChatDrafts: answeredAhead(bridge.listChatDrafts),
})

/** Only the first call gets the answer: it would be old for any other. */
function answeredAhead<Answer>(ask: () => Promise<Answer>): () => Promise<Answer> {
  let ahead: Promise<Answer> | undefined = ask()
  // Whoever calls gets the failure.
  ahead.catch(() => {})
  return () => {
    const answer = ahead ?? ask()
    ahead = undefined
    return answer
  }
}
