/**
 * One open document and its page on the web. It acts through the document's session alone, so an answer that comes
 * after another document was opened still reaches the right one.
 */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { upsertFrontMatterShareToken } from '../../../lib/docs/publish/shareToken'
import type { DocStats, RenderedDocument } from '../../../types'
import type { DocumentSession } from '../documentSession'
import { type PublishedEntry, readPublishedEntry, writePublishedEntry } from './publishedDocs'

const COPIED_MS = 1600

export interface PublicationNeeds {
  bridge: Pick<Bridge, 'publishDoc' | 'updatePublishedDoc' | 'getDocAnalytics' | 'getDocSource' | 'copyText'>
  session: DocumentSession
  render: () => Promise<RenderedDocument>
  /** Names the signed-in person, as `accountOwner` does. Empty when nobody is. */
  owner: string
}

export interface PublicationState {
  published?: PublishedEntry
  /** Undefined until the person has chosen: a page that this window doesn't know, as after a move, then stays as it is. */
  requireAuth?: boolean
  /** One thing at a time. */
  working?: 'publish' | 'update' | 'pull' | 'stats'
  copied?: boolean
  serverNewer?: boolean
  /** Somebody has edited the page's text, and publishing would replace that. */
  changed?: { unseen: string; changedAt: string }
  stats?: DocStats
}

export type Publication = ReturnType<typeof createPublication>

export function createPublication({ bridge, session, render, owner }: PublicationNeeds) {
  const path = () => session.state.getState().path
  const stored = () => {
    const published = readPublishedEntry(path(), owner)
    return { published, requireAuth: published?.requireAuth }
  }
  const state = createStore<PublicationState>(stored)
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

  function remember(published: PublishedEntry | undefined): void {
    writePublishedEntry(path(), owner, published)
    state.setState({ published, ...(published && { requireAuth: published.requireAuth }) })
  }

  async function copyLink(): Promise<void> {
    const url = state.getState().published?.url
    if (!url || !(await bridge.copyText(url).catch(() => false))) return
    state.setState({ copied: true })
    clearTimeout(copiedEnd)
    copiedEnd = setTimeout(() => state.setState({ copied: false }), COPIED_MS)
  }

  async function publish(replaces?: string) {
    const { requireAuth } = state.getState()
    const { readOnly } = session.state.getState()
    // A read-only text may have replaced letters, so it is no source.
    const sourceMd = readOnly ? undefined : session.latestText()
    const document = { ...(await render()), sourcePath: path(), sourceMd }
    const answer = await bridge.publishDoc({ ...document, requireAuth, replaces })
    const { url, analyticsUrl = '', shareToken, unseen, changedAt = '' } = answer
    state.setState({ changed: unseen ? { unseen, changedAt } : undefined })
    if (unseen) return
    if (!answer.ok || !url) return answer.error ?? ''
    const withToken = (text: string) => upsertFrontMatterShareToken(text, shareToken)
    if (!readOnly && withToken(session.latestText()) !== session.latestText()) session.edit(withToken)
    remember({ url, analyticsUrl, requireAuth: Boolean(answer.requireAuth) })
    state.setState({ serverNewer: false })
    void copyLink()
    return answer.mode === 'updated' ? 'updated' : 'live'
  }

  async function unpublish() {
    const answer = await bridge.updatePublishedDoc({ sourcePath: path(), isPublished: false })
    if (!answer.ok) return answer.error ?? ''
    remember(undefined)
    state.setState({ stats: undefined, serverNewer: false, changed: undefined })
    return 'Unpublished. The link is off.'
  }

  async function restrict(published: PublishedEntry, requireAuth: boolean) {
    const answer = await bridge.updatePublishedDoc({ sourcePath: path(), requireAuth })
    if (!answer.ok) return answer.error ?? ''
    remember({ ...published, requireAuth })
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
    state.setState({ serverNewer: !confirmed.ok, changed: undefined })
    return confirmed.ok
      ? 'Saved the web copy.'
      : confirmed.error || 'Saved locally; sync confirmation failed.'
  }

  /** Another window may have published it, and somebody may have edited it on the web. */
  async function refresh(): Promise<void> {
    if (state.getState().working) return
    const now = stored()
    state.setState(now.published ? now : { published: undefined })
    if (!now.published) return
    // Without an answer there is simply no newer copy to offer.
    const answer = await bridge.getDocSource({ sourcePath: path() }).catch(() => undefined)
    if (answer?.ok && state.getState().published === now.published)
      state.setState({ serverNewer: answer.serverNewer })
  }

  return {
    state,
    refresh,
    copyLink,
    publish: () => run('publish', { failed: 'publish failed', toldMs: 4000 }, () => publish()),
    replace: () =>
      run('publish', { failed: 'publish failed', toldMs: 4000 }, () =>
        publish(state.getState().changed?.unseen),
      ),
    unpublish: () => run('update', { failed: 'unpublish failed', toldMs: 3500 }, unpublish),
    pull: () => run('pull', { failed: 'pull failed', toldMs: 4000 }, pull),

    async toggleStats(): Promise<void> {
      if (state.getState().stats) state.setState({ stats: undefined })
      else await run('stats', { failed: 'could not load stats', toldMs: 3000 }, loadStats)
    },

    /** Takes effect at once for a published page, otherwise with the next publishing. */
    async setRequireAuth(requireAuth: boolean): Promise<void> {
      const { published } = state.getState()
      if (!published) return state.setState({ requireAuth })
      await run('update', { failed: 'update failed', toldMs: 3500 }, () => restrict(published, requireAuth))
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
