/** Plays, pauses and resumes videos. A marker in the address tells those that a session has opened. */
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
  /** The marker in the address of the session's last video. */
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

  /** Returns the address that was playing, if any. */
  async function pause(): Promise<string> {
    const url = await chromeCtl(context, 'pause')
    if (url) markPaused(true, url)
    return url
  }

  /** Returns the tab script's answer. */
  async function resume(): Promise<string> {
    const { activeUrl, resumeUrl } = day.state.music
    // Looks for the video's id, because the site rewrites addresses.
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
      // The person may have closed the tab.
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

  /** Pauses only the session's own video, even if it is just being opened. */
  async function hush(): Promise<void> {
    isHushed = true
    // A failure is ignored, as nobody is awake to hear of it.
    if (ownTab)
      await chromeCtl(context, 'pause', ownTab).then(
        () => markPaused(true),
        () => {},
      )
  }

  /** Returns the outcome in words. */
  async function runMusicAction({ action, query = '' }: MusicWish): Promise<string> {
    const kind = action.toLowerCase()
    let outcome = `unknown music action ${kind || '(none)'}`
    if (kind === 'pause') outcome = `paused ${(await pause()) || 'YouTube'}`
    else if (kind === 'resume') outcome = await resume()
    else if (kind === 'play' || kind === 'lesson') outcome = await play(kind, query.trim().slice(0, 200))
    return isCancelled() ? CANCELLED : outcome
  }

  /** For a wish that nobody waits on: saves the outcome in the day state. Returns whether it was done. */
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
    /** The deep lane finds a wish in the transcript again, even if the judge has already met it. */
    isNew: (wish: MusicWish) =>
      keyOf(wish) !== '' && now() - (doneAt.get(keyOf(wish)) ?? -Infinity) >= MUSIC_DEDUPE_MS,
    markDone: (wish: MusicWish) => void doneAt.set(keyOf(wish), now()),
  }
}
