/** One project's feed for as long as it is on the screen: its parts, and what the view as a whole does. */
import { MINUTE_MS } from '../../../lib/base/durations'
import { withMember, withoutMember } from '../../../lib/base/records'
import { THEME_MAX } from '../../../lib/feed/view/records'
import { shownIds } from '../../../lib/feed/view/state/cardState'
import type { FeedDraft } from '../../../lib/feed/view/state/drafts'
import { failureLine } from '../../../lib/feed/view/words/statusLines'
import type { FeedFilter } from '../../../types'
import { startPolling } from '../../ui/usePoll'
import { windowStorage } from '../../windowStorage'
import type { FeedClient } from '../client/feedClient'
import { createComments } from './comments'
import { createFeedCore } from './core'
import { createDecisions } from './decisions'
import { createFinishedWorkLoader } from './finishedWork'
import { createLists, type LoadMode } from './lists'
import { createRounds } from './rounds'
import { createTalks } from './talks'
import { createTeamControl } from './team'

/** A line of the column. A card that was written at the end keeps its draft's key. */
export interface Row {
  key: string
  cardId?: string
  draft?: FeedDraft
}

export interface SessionNeeds {
  client: FeedClient
  onOpenLink(url: string): void
  onTeamStarted(): void
}

const CLOCK_MS = 30_000
/** A project that has no state folder yet can't be watched. */
const WATCH_AGAIN_MS = MINUTE_MS
/** A business computer reports no changes. */
const CLOUD_POLL_MS = 20_000
/** With hand-offs, it costs a request per post. */
const COSTLY_POLL_MS = 5 * MINUTE_MS
const ENTRY_PACE_MS = 400

export type FeedSession = ReturnType<typeof createFeedSession>

export function createFeedSession({ client, onOpenLink, onTeamStarted }: SessionNeeds) {
  const core = createFeedCore(client)
  const { cards, view, dispatch, live } = core
  const lists = createLists(core)
  const decisions = createDecisions(core, lists)
  const comments = createComments(core, lists)
  const talks = createTalks(core, lists, comments)
  const rounds = createRounds(core, lists)
  const team = createTeamControl(core, rounds)
  const finished = createFinishedWorkLoader(client)
  let isWatched = false
  const isOpen = () => cards.getState().lists.all.status === 'ready'

  function start(): () => void {
    live.isMounted = true
    let entry: ReturnType<typeof setTimeout> | undefined
    function letIn(): void {
      entry = undefined
      dispatch({ type: 'letIn', now: Date.now() })
    }
    const stops = [
      rounds.start(),
      client.onChanged(() => void takeChanges()),
      client.unwatch,
      startPolling(() => view.setState({ now: Date.now() }), CLOCK_MS),
      client.isLocal ? startPolling(watchAgain, WATCH_AGAIN_MS) : startPolling(lookForNews, CLOUD_POLL_MS),
      client.isLocal ? undefined : startPolling(() => isOpen() && takeChanges(), COSTLY_POLL_MS),
      cards.subscribe(({ held }) => {
        if (held.length > 0) entry ??= setTimeout(letIn, ENTRY_PACE_MS)
      }),
    ]
    void watch()
    void open('initial')
    return () => {
      live.isMounted = false
      clearTimeout(entry)
      for (const stop of stops) stop?.()
    }
  }

  async function watch(): Promise<void> {
    if (live.isMounted) isWatched = await client.watch()
  }

  async function watchAgain(): Promise<void> {
    if (isWatched || !isOpen()) return
    await watch()
    if (isWatched) await takeChanges()
  }

  async function lookForNews(): Promise<void> {
    const { abilities, focusedId, talkId } = view.getState()
    if (!isOpen()) return
    if (!abilities.work) return takeChanges()
    // A reply can be written and answered under the card, without its talk.
    const id = talkId ?? focusedId
    if (id) await comments.readReplies(id)
  }

  /** The cards first: without them, nothing else is asked of the source. */
  async function open(mode: LoadMode): Promise<void> {
    if (await lists.loadFeedList(view.getState().filter, mode)) {
      // Prepares the opening line for the next time.
      if (!client.isLocal) void client.opening(true)
      await Promise.all([lists.loadFeedList('working', 'initial'), readAbilities(), team.load(), readSetup()])
    } else if (cards.getState().lists.all.failure?.noTeam && live.isMounted) {
      const key = `tarquen:feed-started:v1:${client.key}`
      const isFirstTime = !windowStorage.read(key)
      windowStorage.write(key, 'true')
      if (isFirstTime) await startTeam(true)
    }
  }

  async function takeChanges(): Promise<void> {
    await (isOpen() ? Promise.all([lists.refresh(), team.load(), readSetup()]) : open('refresh'))
  }

  async function readAbilities(): Promise<void> {
    const result = await client.abilities()
    if (result.ok) view.setState({ abilities: result.data })
  }

  async function readSetup(): Promise<void> {
    const result = await client.setupStatus()
    if (result.ok) view.setState({ setup: result.data })
  }

  /** `shown` ends with the animation. */
  async function startTeam(auto: boolean, goal?: string, shown?: Promise<void>): Promise<void> {
    const starting = team.start(auto, goal)
    // The setup's cards appear one by one, once there is a folder to watch.
    if (auto) void watch()
    if (!(await starting)) return
    await shown
    onTeamStarted()
    if (!isWatched) void watch()
    await open('reload')
  }

  function rows(): Row[] {
    const state = cards.getState()
    const { filter } = view.getState()
    const ids = shownIds(state, filter, decisions.hidden)
    const drafts = filter === 'all' || filter === 'needs_decision' ? rounds.state.getState().drafts : []
    const isListed = ({ cardId }: FeedDraft) => cardId !== null && state.lists[filter].ids.includes(cardId)
    const rowOf = (draft: FeedDraft): Row[] => {
      const { key, cardId } = draft
      if (!isListed(draft)) return cardId && !rounds.state.getState().place ? [] : [{ key, draft }]
      return ids.includes(cardId!) || state.held.includes(cardId!) ? [{ key, cardId: cardId! }] : []
    }
    const inDraftRows = new Set(drafts.map(({ cardId }) => cardId))
    return [
      ...drafts
        .filter(({ place }) => place === 'top')
        .reverse()
        .flatMap(rowOf),
      ...ids.filter(id => !inDraftRows.has(id)).map(id => ({ key: id, cardId: id })),
      ...drafts.filter(({ place }) => place === 'end').flatMap(rowOf),
    ]
  }

  const cardOrder = () => rows().flatMap(({ cardId }) => cardId ?? [])

  function setFilter(filter: FeedFilter): void {
    const { exits, marks, lists: known } = cards.getState()
    for (const id of Object.keys(exits)) if (marks[id]?.phase !== 'sending') dispatch({ type: 'left', id })
    view.setState({ filter, talkId: null, more: { loading: false, error: null } })
    focusCard(null)
    void lists.loadFeedList(filter, known[filter].status === 'ready' ? 'refresh' : 'initial')
  }

  function focusCard(id: string | null, { reveal = false } = {}): void {
    live.readingId = id
    view.setState({ focusedId: id, ...(reveal && { reveal: { id } }) })
  }

  function openTalk(talkId: string | null): void {
    live.wantsTalkFocus = talkId !== null
    view.setState(({ talksOpened }) => ({ talkId, talksOpened: talksOpened + 1 }))
  }

  /** In the list if possible, else on the shelf. */
  function jumpTo(id: string): void {
    if (cardOrder().includes(id)) {
      focusCard(id)
      view.setState({ isShelfOpen: false, reveal: { id, mode: 'center' } })
    } else view.setState({ isShelfOpen: true, shelfCardId: id })
  }

  async function askForIdeas(): Promise<void> {
    if (view.getState().filter !== 'all') setFilter('all')
    view.setState({ status: null })
    focusCard(null, { reveal: true })
    await rounds.ping('refresh')
  }

  async function saveTheme(words: string): Promise<boolean> {
    const text = words.slice(0, THEME_MAX)
    const before = view.getState().theme
    live.isThemeLocked = true
    view.setState({ theme: { text, canEdit: true }, themeError: null })
    const result = await client.setTheme(text)
    live.isThemeLocked = false
    if (result.ok) void askForIdeas()
    else
      view.setState({ theme: before ?? { text: '', canEdit: true }, themeError: failureLine(result.error) })
    return result.ok
  }

  async function skipSetupQuestion(id: string): Promise<void> {
    const result = await client.skipSetupQuestion(id)
    if (result.ok) await takeChanges()
    else core.showError(id, failureLine(result.error))
  }

  async function clear(): Promise<void> {
    rounds.stop()
    const result = await client.clear()
    if (result.ok) await open('reload')
    else view.setState({ status: failureLine(result.error) })
  }

  return {
    ...core,
    lists,
    decisions,
    comments,
    talks,
    rounds,
    team,
    finished,
    start,
    startTeam,
    reload: () => open('reload'),
    rows,
    cardOrder,
    setFilter,
    focusCard,
    jumpTo,
    askForIdeas,
    saveTheme,
    skipSetupQuestion,
    clear,
    openLink: onOpenLink,
    openTalk,
    toggleTeam: () => view.setState(({ isTeamOpen }) => ({ isTeamOpen: !isTeamOpen })),
    toggleCard: (id: string) =>
      view.setState(({ expanded }) => ({
        expanded: (expanded.has(id) ? withoutMember : withMember)(expanded, id),
      })),
  }
}
