/** Music in Spotify, and its volume or the Mac's. */
import { collapseSpaces } from '../../base/text/plainText'
import { stripEndMarks } from './grammar/cleanUp'
import { NUMBER, numberFrom } from './grammar/numbers'
import { type Heard, lookUp, parser } from './grammar/parser'
import { mentions, removeMentions } from './grammar/phrase'
import { chatWork, partOf } from './grammar/refusals'

/** "Track" alone is as often a verb. */
const music =
  'spotify|music|songs?|playlist|album|playback|play~pause|(this|the|next|previous|last|one|back|skip) track'

/** "Skip two songs" and "stop the music at ten" ask for more than one key can do. */
const steering = [
  '(for|in) (now|a (second|moment|minute|bit))',
  'next|skip|forward|previous|prev|last|back|pause|stop|resume|continue|start|play|playpause|toggle|go|turn|switch|put|on|off|to|one',
  `${music}|track|the|this|that|my|current|now|again|here|up|please|thanks`,
]

/** Names the sound of something being made, or of another place. */
const elsewhere =
  '(in|of|for|from|on) [the|my|this|our|your|an?] {not the|my|this|our|your|an?|mac|computer|system|speakers?|output|spotify|volume|sound|music|background|me|now|bit|little|second|moment|while|max|maximum} WORD'

/** One word is enough to steer the sound, so questions and other requests that hold such a word are kept out. */
const notSteering = [
  ...chatWork,
  '^(what|which|who|how|is|are|does|copy|WEBVERB)',
  'button|slider|files?|logs?|mic|microphone',
]

const device = '[the|my] [system|computer] (mac|computer|system|sound|volume|audio|speakers?|output)'
const onOrOff = '(turn|switch) ([the] (volume|sound|audio) (on|off)|(on|off) [the] (volume|sound|audio))'

/** Declines an unknown amount. */
const level = {
  volume: ({ sentence }: Heard) => {
    const said = levelOf(sentence)
    return said ? said.volume : null
  },
  delta: ({ sentence }: Heard) => levelOf(sentence)?.delta,
}

export const soundParsers = [
  parser('spotify_play', {
    isFree: true,
    needs: [
      music,
      '^[open spotify and] (play|put on|listen to|queue|start)|^(open spotify and|search for|find)',
    ],
    refuses: [...chatWork, 'page', 'start an?', 'and (turn|make) (it|the)'],
    when: sentence => mentions(sentence, 'spotify') || !mentions(sentence, '^(search for|find)'),
    fields: { query: searchOf },
  }),
  parser('spotify_volume', {
    needs: [
      music,
      'volume|louder|quieter|mute|(turn|bring) [the] (music|spotify|song) (up|down)|turn (up|down)',
    ],
    refuses: [...notSteering, partOf(music), elsewhere, 'and'],
    fields: level,
  }),
  parser('spotify_control', {
    needs: [music],
    refuses: notSteering,
    when: sentence => !/\w/.test(removeMentions(sentence, ...steering)),
    fields: {
      action: lookUp({
        next_track: 'next|skip|forward',
        previous_track: 'previous|prev|last|back [one] (song|track)',
        pause: 'pause|stop|(turn|switch) off|off DONE',
        resume: 'resume|continue|(turn|switch) on|on DONE',
        play_pause: 'playpause|toggle',
      }),
    },
  }),
  // "Mute the video" is work on a page.
  parser('system_volume', {
    says: [`^(mute|unmute) [and (mute|unmute)] [it|everything|${device}] [now] DONE`, `^${onOrOff} DONE`],
    refuses: [...notSteering, music],
    fields: { muted: ({ sentence }) => !mentions(sentence, 'unmute|(turn|switch) on|on DONE') },
  }),
  parser('system_volume', {
    needs: [
      'volume|sound',
      'system|computer|mac|speakers?|output|master|(turn|raise|lower|increase|decrease|reduce|set) [up|down] [the] (volume|sound)|(volume|sound) (up|down|higher|lower|louder|quieter|to)',
    ],
    refuses: [...notSteering, music, partOf('volume|sound'), elsewhere, 'and'],
    fields: level,
  }),
]

function levelOf(sentence: string): { volume?: number; delta?: number } | null {
  const numberAfter = (words: string) =>
    new RegExp(
      `\\b${words} (?:about |around )?(${NUMBER})(?! (?:or|quarters?|thirds?|hal(?:f|ves)|tenths?|point|notch(?:es)?|${NUMBER})\\b|[.,]\\d)`,
      'i',
    ).exec(sentence)?.[1]
  const percent = new RegExp(`(?<!\\b(?:by|up|down) )\\b(${NUMBER}) ?(?:%|percent\\b)`, 'i').exec(
    sentence,
  )?.[1]
  const number = numberAfter('to') ?? percent
  if (number) return { volume: Math.min(100, numberFrom(number)) }
  if (mentions(sentence, 'to [the|its] (max|maximum|full)|all the way up')) return { volume: 100 }
  if (mentions(sentence, 'mute|silent|zero|all the way down')) return { volume: 0 }
  if (mentions(sentence, 'to [the] (half|middle)')) return { volume: 50 }

  const step = numberAfter('(?:by|up|down)')
  if (!step && new RegExp(`\\b${NUMBER}`, 'i').test(sentence)) return null
  if (mentions(sentence, 'to') || (!step && mentions(sentence, 'by {not a (bit|little)}'))) return null
  const delta = step ? numberFrom(step) : 15
  if (mentions(sentence, 'up|louder|raise|increase|higher')) return { delta }
  return mentions(sentence, 'down|lower|quieter|decrease|reduce') ? { delta: -delta } : null
}

/** Declines "play the next song", which steers what is playing. */
function searchOf({ sentence }: Heard): string | null | undefined {
  // A title may hold any of these words: "Please Please Me", "Don't Stop the Music".
  const rest = removeMentions(
    sentence,
    '(on|in|with) spotify',
    '^[open spotify [and]] (play|put on|listen to|search for|find|queue|start) [some] [spotify]',
    'please $.',
    '^[the] (song|track|music|album|playlist) [NAMING]',
  )
  const query = collapseSpaces(stripEndMarks(rest))
  if (
    mentions(
      query,
      '^[the] (next|previous|prev|last|pause|louder|quieter|again|it|this|that) [song|track] [again] $',
    )
  )
    return null
  return query.length >= 2 ? query : undefined
}
