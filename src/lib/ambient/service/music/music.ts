/** Plays, pauses and resumes videos. One that a session opens has a marker in its address, by which it is found again. */
import { randomUUID } from 'node:crypto'
import { briefly } from '../failures'
import { isListening, type LaneContext } from '../session'
import { normalizeSpeakText } from '../speechText'
import { chromeCtl, videoAddress } from './chromeTabs'
import { findVideo } from './findVideo'

const MUSIC_DEDUPE_MS = 90_000

export const CANCELLED = 'cancelled'

export interface MusicWish {
  action: string
  query?: string
}

export type Music = ReturnType<typeof createMusic>

export function createMusic(context: LaneContext) {
  const { session, needs, day, children, now, isoNow, logEvent } = context
  const doneAt = new Map<string, number>()
  /** What the address of the session's last video holds. */
  let ownTab = ''
  let isHushed = false

  const isCancelled = () => !isListening(session)
  const keyOf = ({ action, query = '' }: MusicWish) => normalizeSpeakText(`${action} ${query}`)

  function markPaused(paused: boolean, url = ''): void {
    if (isCancelled()) return
    const { music } = day.state
    if (url) music.activeUrl = url
    if (music.nowPlaying) music.nowPlaying.paused = paused
  }

  /** Answers the address that was playing, if any. */
  async function pause(): Promise<string> {
    const url = await chromeCtl(context, 'pause')
    if (url) markPaused(true, url)
    return url
  }

  /** Answers what the tab script says. */
  async function resume(): Promise<string> {
    const { activeUrl, resumeUrl } = day.state.music
    // By its id, because the site rewrites addresses.
    const [, target = ''] = /[?&](v=[\w-]{6,})/.exec(activeUrl || resumeUrl) ?? []
    let answer = await chromeCtl(context, 'resume', target)
    if (target && answer === 'missing' && !isCancelled()) answer = await chromeCtl(context, 'resume')
    if (answer.startsWith('resumed')) markPaused(false, answer.slice('resumed'.length).trim())
    return answer
  }

  async function play(kind: 'play' | 'lesson', query: string): Promise<string> {
    const { music } = day.state
    const { id, title } = await findVideo(children, query, kind)
    if (isCancelled()) return CANCELLED
    const wasPlaying = await chromeCtl(context, 'pause').catch(() => '')
    if (kind === 'play' && music.lessonToken && !isCancelled())
      // The person may have closed it.
      await chromeCtl(context, 'close', `ambient=${music.lessonToken}`).catch(() => {})
    if (isCancelled()) return CANCELLED
    if (kind === 'play') Object.assign(music, { lessonToken: '', lessonStarted: 0, resumeUrl: '' })
    else music.resumeUrl = wasPlaying

    const marker = randomUUID()
    const url = videoAddress(id, marker)
    if (!(await needs.openInChrome(url))) throw new Error('No browser took the video.')
    if (isCancelled()) return CANCELLED
    ownTab = `ambient=${marker}`
    Object.assign(music, { activeUrl: url, nowPlaying: { title, url, kind, paused: false } })
    if (kind === 'lesson') Object.assign(music, { lessonToken: marker, lessonStarted: now() })
    else if (isHushed) await hush()
    return `${kind === 'play' ? 'playing' : 'lesson'} ${title}`
  }

  /** Pauses the session's own video, also one that is only being opened, and no other. */
  async function hush(): Promise<void> {
    isHushed = true
    // Nobody is awake to be told of a failure.
    if (ownTab)
      await chromeCtl(context, 'pause', ownTab).then(
        () => markPaused(true),
        () => {},
      )
  }

  /** Answers the outcome in words. */
  async function runMusicAction({ action, query = '' }: MusicWish): Promise<string> {
    const kind = action.toLowerCase()
    let outcome = `unknown music action ${kind || '(none)'}`
    if (kind === 'pause') outcome = `paused ${(await pause()) || 'YouTube'}`
    else if (kind === 'resume') outcome = await resume()
    else if (kind === 'play' || kind === 'lesson') outcome = await play(kind, query.trim().slice(0, 200))
    return isCancelled() ? CANCELLED : outcome
  }

  /** For a wish that nobody waits on: how it went is kept in the day state. Tells whether it was done. */
  async function runAndRemember(
    wish: MusicWish,
    { errorEvent, isStale = isCancelled }: { errorEvent: string; isStale?: () => boolean },
  ): Promise<boolean> {
    const result = await runMusicAction(wish).then(
      outcome => ({ outcome: outcome.slice(0, 300) }),
      error => ({ error: briefly(error) }),
    )
    if (isStale()) return false
    day.state.music.lastAction = { ...wish, at: isoNow(), ...result }
    if ('error' in result) logEvent(errorEvent, { ok: false })
    return 'outcome' in result
  }

  return {
    pause,
    resume,
    hush,
    markPaused,
    runMusicAction,
    runAndRemember,
    ownTab: () => ownTab,
    /** The deep lane reads the same wish in the transcript again, also one that the judge has met. */
    isNew: (wish: MusicWish) =>
      keyOf(wish) !== '' && now() - (doneAt.get(keyOf(wish)) ?? -Infinity) >= MUSIC_DEDUPE_MS,
    markDone: (wish: MusicWish) => void doneAt.set(keyOf(wish), now()),
  }
}
