/** Music in Spotify, and its volume or the Mac's. */
import { stripEndMarks } from './grammar/cleanUp'
import { type Heard, lookUp, parser } from './grammar/parser'
import { mentions, removeMentions, squeeze } from './grammar/phrase'
import { chatWork } from './grammar/refusals'

/** "Track" alone is as often a verb. */
const music =
  'spotify|music|songs?|playlist|album|playback|play~pause|(this|the|next|previous|last|one|back|skip) track'

/** One word is enough to steer the sound, so questions and other requests that hold such a word are kept out. */
const notSteering = [
  ...chatWork,
  'ASK (what|which|who|how|is|are|does|copy|WEBVERB)',
  'button|slider|files?|logs?|mic|microphone',
]

/** A transcript may spell a round number out. */
const TENS = 'zero ten twenty thirty forty fifty sixty seventy eighty ninety hundred'.split(' ')

const level = {
  volume: ({ sentence }: Heard) => levelOf(sentence).volume,
  delta: ({ sentence }: Heard) => levelOf(sentence).delta,
}

export const soundParsers = [
  parser('spotify_play', {
    needs: [music],
    says: [
      'ASK [open spotify and] (play|put on|listen to|queue|start)',
      'ASK (open spotify and|search for|find)',
    ],
    refuses: chatWork,
    when: sentence => mentions(sentence, 'spotify') || !mentions(sentence, 'ASK (search for|find)'),
    fields: { query: searchOf },
  }),
  parser('spotify_volume', {
    needs: [
      music,
      'volume|louder|quieter|mute|(turn|bring) [the] (music|spotify|song) (up|down)|turn (up|down)',
    ],
    refuses: notSteering,
    fields: level,
  }),
  parser('spotify_control', {
    needs: [music],
    refuses: notSteering,
    fields: {
      action: lookUp({
        next_track: 'next|skip|forward',
        previous_track: 'previous|prev|last|back [one] (song|track)',
        pause: 'pause|stop',
        resume: 'resume|continue',
        play_pause: 'playpause|toggle',
      }),
    },
  }),
  parser('system_volume', {
    needs: ['mute|unmute'],
    refuses: [...notSteering, music],
    fields: { muted: ({ sentence }) => !mentions(sentence, 'unmute') },
  }),
  parser('system_volume', {
    needs: ['volume|sound'],
    says: [
      'system|computer|mac|speakers?|output|master',
      '(turn|raise|lower|increase|decrease|set) [the] (volume|sound)',
      '(volume|sound) (up|down|higher|lower|louder|quieter|to)',
    ],
    refuses: [...notSteering, music],
    fields: level,
  }),
]

function levelOf(sentence: string): { volume?: number; delta?: number } {
  const step = Number(/\bby (\d{1,2})\b/i.exec(sentence)?.[1] ?? 15)
  const number =
    /(?<!\bby )\b(\d{1,3}) ?(?:%|percent\b)/i.exec(sentence) ?? /\bto (\d{1,3})\b/i.exec(sentence)
  if (number) return { volume: Math.min(100, Number(number[1])) }
  const tens = TENS.findIndex(word => mentions(sentence, `to [a|one] ${word}`))
  if (tens >= 0) return { volume: tens * 10 }
  if (mentions(sentence, 'to [the] (max|maximum|full)')) return { volume: 100 }
  if (mentions(sentence, 'mute|silent|zero')) return { volume: 0 }
  if (mentions(sentence, 'half|middle')) return { volume: 50 }
  if (mentions(sentence, 'up|louder|raise|increase')) return { delta: step }
  if (mentions(sentence, 'down|lower|quieter|decrease|reduce')) return { delta: -step }
  return { volume: 50 }
}

/** Declines "play the next song", which steers what is playing. */
function searchOf({ sentence }: Heard): string | null | undefined {
  const rest = removeMentions(
    sentence,
    '(on|in|with) spotify',
    'can you|could you|please|hey|open spotify [and]|spotify',
    'play|put on|listen to|search for|find|queue|start',
    '[the] (song|track|music|album|playlist)',
  )
  const query = squeeze(stripEndMarks(rest))
  if (mentions(query, '^[the] (next|previous|prev|last|pause|louder|quieter)$')) return null
  return query.length >= 2 ? query : undefined
}
