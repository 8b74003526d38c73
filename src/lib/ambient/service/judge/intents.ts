/** What exactly a line asks for, once the judge has found that it is about media or about an application. */

export interface MediaIntent {
  action: 'pause' | 'resume' | 'play'
  query?: string
}

export interface AppIntent {
  type: 'app' | 'tab' | 'unsupported'
  target: string
}

/** "Play" with only these words means to resume. */
const GENERIC_PLAY_WORDS = new Set(
  `the a an my that this it again youtube video thing music song please for me us now back right after real quick one
  some up you tab yt videos stuff on`.split(/\s+/),
)

/** The last verb counts: people correct themselves. */
export function parseMediaIntent(text: string): MediaIntent | null {
  const line = text.toLowerCase()
  const verb = [...line.matchAll(/\b(pause|stop|mute|resume|unpause|replay|play)\b/g)].at(-1)
  if (!verb) return null
  if (verb[0] !== 'play') return { action: /^(pause|stop|mute)$/.test(verb[0]) ? 'pause' : 'resume' }
  const [clause = ''] = line
    .slice(verb.index + 'play'.length)
    .split(/[.?!,;]|\b(?:so|and|because|but|if|then|when)\b/)
  const words: string[] = clause.match(/[a-z\d'-]+/g) ?? []
  if (words.every(word => GENERIC_PLAY_WORDS.has(word))) return { action: 'resume' }
  const query = words
    .join(' ')
    .replace(/^(me|us|some|an?|the|my) /, '')
    .replace(/ (on youtube|for me|please)$/, '')
  return { action: 'play', query: query.slice(0, 120) }
}

const GENERIC_TARGETS = new Set('it,that,this,there,here,them,one,something,the thing'.split(','))

/** By their spoken names. No other is ever opened. */
const KNOWN_APPS = new Map([
  ...`Safari,Google Chrome,Slack,Notes,Finder,Terminal,Messages,Mail,Calendar,Music,Spotify,Cursor,Notion,Figma,Discord,
  WhatsApp,Linear,Obsidian,Xcode,Preview,Photos,Reminders,System Settings,Nuvro`
    .split(/,\s*/)
    .map(app => [app.toLowerCase(), app] as const),
  ['chrome', 'Google Chrome'],
  ['zoom', 'zoom.us'],
])

const SWITCH_PHRASE =
  /\b(?:(?:switch|go)(?: back)? to|(?:jump|flip) to|open(?: up)?|(?:bring|pull) up|show me) (?:(?:the|my|that) )?([^.?!,;]+)/gi
const AFTER_TARGET =
  / (for me|please|real quick|right now|now|again|and|so|because|if|then|[io]n (chrome|safari)|tab|app|window|website|site|page)\b.*/i

export function parseAppIntent(text: string): AppIntent | null {
  for (const [, words = ''] of [...text.replace(/\s+/g, ' ').matchAll(SWITCH_PHRASE)].reverse()) {
    const target = words
      .replace(AFTER_TARGET, '')
      .replace(/^(the|my|that) /i, '')
      .trim()
    if (target.length < 2 || target.length > 40 || GENERIC_TARGETS.has(target.toLowerCase())) continue
    const app = !/\btab\b/i.test(words) && KNOWN_APPS.get(target.toLowerCase())
    return app ? { type: 'app', target: app } : { type: 'tab', target }
  }
  return /\b(close|quit|kill)\b/i.test(text) ? { type: 'unsupported', target: '' } : null
}
