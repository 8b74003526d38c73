import { LONG_REPLY_MAX, REPLY_MAX } from '../inputs'

export type FeedAbilities = ReturnType<typeof readAbilities>

/** What a release of the tool can do. Its help says so, and asking for that changes nothing in a project. */
export function readAbilities(help: string) {
  const askAny = help.includes('feed talk --member')
  const replies = help.includes('feed replies <card>')
  const discuss = help.includes('feed discuss <card>')
  const statedReplyMax = Number(
    /feed reply.*at most (\d[\d,]*) characters/.exec(help)?.[1]?.replaceAll(',', ''),
  )
  return {
    talkStream: help.includes('feed talk') ? /feed talk.*--stream/.test(help) : help.includes('--stream'),
    pingStream: /feed ping.*--stream/.test(help),
    refreshPing: /feed ping.*--reason.*\brefresh\b/.test(help),
    morePing: /feed ping.*--reason.*\bmore\b/.test(help),
    askAny,
    replies,
    startGoal: /feed start.*--goal/.test(help),
    replyMax: statedReplyMax >= LONG_REPLY_MAX || (askAny && replies) ? LONG_REPLY_MAX : REPLY_MAX,
    discuss,
    postMax: discuss ? LONG_REPLY_MAX : REPLY_MAX,
    work: help.includes('feed work <card>'),
    independent: /feed talk --member.*--independent/.test(help),
    clear: help.includes('feed clear --confirm'),
    setup: /feed setup.*--stream/.test(help) && help.includes('feed setup skip'),
    dismiss: help.includes('feed dismiss <card>'),
  }
}

export const NO_ABILITIES = readAbilities('')
