/** The judge for development: an outside decisions service, called with the person's own key. */
import { isRecord } from '../../base/json/json'
import type { JudgeInput } from './ambientJudge'
import type { JudgeKind } from './judgeResult'
import { wordingFor } from './wordings'

export const JEV_MODEL = '~typesafe/jev-latest'

const KIND_CRITERIA: Record<JudgeKind, string> = {
  play_pause_media:
    'The user wants media controlled now: play, pause, resume, skip, or play a specific song, video, or lesson.',
  switch_or_open_app: 'The user wants a different app, window, or browser tab brought up now.',
  question:
    'The user wants a spoken answer now: they ask what, why, how, who, when, or ask the assistant to tell, explain, or say something.',
  task: 'The user wants work done that produces something lasting: draft, write, build, fix, research, save, log, remind, or send later. Not a question to answer now.',
  none: 'No request to the assistant is present.',
}

const NEEDS_SCREEN =
  'Does answering `line` require knowing what is on the user\'s screen right now (the app, page, tab, or video they are looking at), for example "this", "it", or "what do you think about this"?'

export const buildDecisionsBody = ({ line, previous_lines, screen, wordingId, wordingText }: JudgeInput) => ({
  model: JEV_MODEL,
  state: { previous_lines, line, ...(isRecord(screen) && { screen }) },
  questions: {
    to_me: { type: 'noul', instructions: wordingText || wordingFor(wordingId) },
    kind: {
      type: 'choice',
      instructions:
        'What kind of request is the latest line? Use none if it is not directed to the assistant.',
      criteria: KIND_CRITERIA,
    },
    needs_screen: { type: 'noul', instructions: NEEDS_SCREEN },
  },
})

export async function askDecisions(input: JudgeInput, env: NodeJS.ProcessEnv, timeoutMs: number) {
  const key = env.OPENROUTER_API_KEY?.trim()
  if (!key) throw new Error('OPENROUTER_API_KEY is not set')
  const address = new URL('/api/alpha/decisions', env.TARQUEN_OPENROUTER_URL || 'https://openrouter.ai')
  const response = await fetch(address, {
    method: 'POST',
    headers: { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
    body: JSON.stringify(buildDecisionsBody(input)),
    signal: AbortSignal.timeout(timeoutMs),
  })
  const text = await response.text()
  if (!response.ok) throw new Error(`judge HTTP ${response.status}: ${text.slice(0, 160)}`)
  return JSON.parse(text) as unknown
}
