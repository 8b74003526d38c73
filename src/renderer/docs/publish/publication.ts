/**
 * One open document and its page on the web. It acts through the document's session alone, so an answer that comes
 * after another document was opened still reaches the right one.
 */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { upsertFrontMatterShareToken } from '../../../lib/docs/publish/shareToken'
import type { ChangedElsewhere, DocStats, PublishDocRequest, RenderedDocument } from '../../../types'
import type { DocumentSession } from '../documentSession'

const COPIED_MS = 1600
/** Other answers with a status are refusals, such as after somebody else has signed in. */
const QUESTIONS = new Set(['changed_elsewhere', 'in_doubt', 'readers_unknown'])

export interface PublicationNeeds {
  bridge: Bridge
  session: DocumentSession
  render: () => Promise<RenderedDocument>
}

export interface PublicationState {
  published?: { url: string; analyticsUrl: string }
  /** Of the page, or chosen for when there is one. */
  requireAuth?: boolean
  /** One thing at a time. */
  working?: 'publish' | 'update' | 'pull' | 'stats'
  copied?: boolean
  serverNewer?: boolean
  /** What the person has to say before it is published, by the answer's status. */
  question?: ChangedElsewhere & { status: string; requireAuth?: boolean }
  stats?: DocStats
}

export type Publication = ReturnType<typeof createPublication>

export function createPublication({ bridge, session, render }: PublicationNeeds) {
  const path = () => session.state.getState().path
  const state = createStore<PublicationState>(() => ({}))
  let isShown = false
  let copiedEnd: ReturnType<typeof setTimeout> | undefined

  /** `work` answers the notice to show, or undefined for none. An empty text shows `failed`. */
  async function run(
    working: PublicationState['working'],
    { failed, toldMs }: { failed: string; toldMs: number },
    work: () => Promise<string | undefined>,
  ): Promise<void> {
    if (state.getState().working) return
    state.setState({ working })
    // The last notice would read as this work's outcome.
    session.state.setState({ notice: undefined })
    const message = await work().catch(() => '')
    state.setState({ working: undefined })
    if (message !== undefined) session.tell(message || failed, toldMs)
  }

  async function copyLink(): Promise<void> {
    const url = state.getState().published?.url
    if (!url || !(await bridge.copyText(url).catch(() => false))) return
    state.setState({ copied: true })
    clearTimeout(copiedEnd)
    copiedEnd = setTimeout(() => state.setState({ copied: false }), COPIED_MS)
  }

  async function publish(word?: Partial<PublishDocRequest>) {
    const { published, requireAuth: chosen, question: asked } = state.getState()
    // Another window may have changed it for the page.
    const requireAuth = published ? asked?.requireAuth : chosen
    const { readOnly, problem } = session.state.getState()
    // It would get a second page, which nobody could take down.
    if (problem?.kind === 'missing')
      return 'This file was moved or deleted. Open it again before you publish it.'
    // A read-only text may have replaced letters, so it is no source.
    const sourceMd = readOnly ? undefined : session.latestText()
    const document = { ...(await render()), sourcePath: path(), sourceMd }
    const answer = await bridge.publishDoc({ ...document, requireAuth, ...word })
    const { status, url, analyticsUrl = '', shareToken, unseen, changedAt } = answer
    const question = status && QUESTIONS.has(status) ? { status, unseen, changedAt, requireAuth } : undefined
    // A page whose readers aren't known isn't known itself, so the choice is for this publishing.
    state.setState({ question, published: status === 'readers_unknown' ? undefined : published })
    if (question) return
    if (!answer.ok || !url) return answer.error ?? ''
    const withToken = (text: string) => upsertFrontMatterShareToken(text, shareToken)
    if (!readOnly && withToken(session.latestText()) !== session.latestText()) session.edit(withToken)
    state.setState({ published: { url, analyticsUrl }, requireAuth: answer.requireAuth, serverNewer: false })
    void copyLink()
    return answer.mode === 'updated' ? 'updated' : 'live'
  }

  async function unpublish() {
    const answer = await bridge.updatePublishedDoc({ sourcePath: path(), isPublished: false })
    if (!answer.ok) return answer.error ?? ''
    state.setState({ published: undefined, stats: undefined, serverNewer: false, question: undefined })
    return 'Unpublished. The link is off.'
  }

  async function restrict(requireAuth: boolean) {
    const answer = await bridge.updatePublishedDoc({ sourcePath: path(), requireAuth })
    if (answer.ok) state.setState({ requireAuth })
    else if (answer.status !== 'in_doubt') return answer.error ?? ''
    else state.setState({ question: { status: answer.status, requireAuth } })
  }

  async function loadStats() {
    const answer = await bridge.getDocAnalytics({ sourcePath: path() })
    if (!answer.ok) return answer.error ?? ''
    const { views = 0, uniqueVisitors = 0, signedInCount = 0, viewers = [] } = answer
    state.setState({ stats: { views, uniqueVisitors, signedInCount, viewers } })
  }

  async function pull() {
    const before = session.latestText()
    const answer = await bridge.getDocSource({ sourcePath: path() })
    if (!isShown) return
    if (session.latestText() !== before)
      return 'Local edits changed while loading. Pull again to replace them.'
    const { sourceMd, updatedAt = '', identity = '', localStamp = '' } = answer
    if (!answer.ok || typeof sourceMd !== 'string') return answer.error ?? ''

    const { outcome, error } = await session.replaceText(sourceMd)
    if (outcome === 'not written') return error || 'Could not save the web copy.'
    if (outcome === 'draft kept') return 'Local edits changed while saving. Your draft was kept.'
    if (outcome === 'draft not written')
      return error || 'Local edits changed while saving, and restoring your draft to disk failed.'

    const acknowledge = { sourceMd, updatedAt, identity, localStamp }
    const confirmed = await bridge.getDocSource({ sourcePath: path(), acknowledge })
    state.setState({ serverNewer: !confirmed.ok, question: undefined })
    return confirmed.ok
      ? 'Saved the web copy.'
      : confirmed.error || 'Saved locally; sync confirmation failed.'
  }

  /** Another window may have published it, and somebody may have edited it on the web. */
  async function refresh(): Promise<void> {
    const page = await bridge.getPublishedPage({ sourcePath: path() }).catch(() => undefined)
    if (!page?.ok || state.getState().working) return
    const { url, analyticsUrl = '', requireAuth } = page
    const published = url ? { url, analyticsUrl } : undefined
    state.setState(now => ({ published, requireAuth: url ? requireAuth : (now.requireAuth ?? requireAuth) }))
    if (!published) return
    // Without an answer there is simply no newer copy to offer.
    const answer = await bridge.getDocSource({ sourcePath: path() }).catch(() => undefined)
    if (answer?.ok && state.getState().published === published)
      state.setState({ serverNewer: answer.serverNewer })
  }

  return {
    state,
    refresh,
    copyLink,
    /** `word` answers the `question`. */
    publish: (word?: Pick<PublishDocRequest, 'replaces' | 'isItsPage'>) =>
      run('publish', { failed: 'publish failed', toldMs: 4000 }, () => publish(word)),
    unpublish: () => run('update', { failed: 'unpublish failed', toldMs: 3500 }, unpublish),
    pull: () => run('pull', { failed: 'pull failed', toldMs: 4000 }, pull),

    async toggleStats(): Promise<void> {
      if (state.getState().stats) state.setState({ stats: undefined })
      else await run('stats', { failed: 'could not load stats', toldMs: 3000 }, loadStats)
    },

    /** Takes effect at once for a published page, otherwise with the next publishing. */
    async setRequireAuth(requireAuth: boolean): Promise<void> {
      if (!state.getState().published) return state.setState({ requireAuth })
      await run('update', { failed: 'update failed', toldMs: 3500 }, () => restrict(requireAuth))
    },

    /** Answers how to hide it again, after which a pull changes nothing. */
    show(): () => void {
      isShown = true
      void refresh()
      return () => {
        isShown = false
      }
    },
  }
}
