/** What members and their loops write, in plain words. */
import { collapseSpaces, oneLine } from '../../../lib/base/text/plainText'

const LINE_LENGTH = 120

const WORK_REWRITES: [RegExp, string][] = [
  [/Waiting on next proof step for /gi, 'Next: '],
  [/Prove one bounded step toward /gi, ''],
  [/Waiting on Run /gi, 'Waiting on '],
  [/open_experiment_proposed/gi, 'experiment review'],
  [/task_projection:([a-z]+-\d+)/gi, '$1'],
  [/tick:\s*/gi, ''],
  [/close_loop:\s*/gi, 'Closing '],
  // Only the colon of "Next: " is meant for people.
  [/(?<!^Next)[_:]+/g, ' '],
]

const ROOM_REWRITES: [RegExp, string][] = [
  [/started a local Codex tick/gi, 'started working'],
  [/finished one local Codex tick/gi, 'finished one job'],
  [/waiting on experiment review/gi, 'paused until you approve the next plan'],
  [
    /Member goals still have a proposed experiment — accept it to unblock the next wake\./g,
    'Approve the next plan in member goals to let Wake run again.',
  ],
  [/Mission, goal, task truth, and recent proof are attached to this room\./gi, ''],
  [/\n{3,}/g, '\n\n'],
]

export function humanizeWorkLine(raw?: string | null): string {
  const text = collapseSpaces(raw?.replace(/\*\*|`/g, ''))
  if (!text) return 'No active work yet.'
  if (text.includes('safe_next_bounded_step')) return 'Working on the next safe proof step.'
  if (text.includes('nearest_open_loop')) {
    const reference = /[a-z]+-\d+/i.exec(text)?.[0].toUpperCase()
    return reference ? `Closing nearby open loop ${reference}.` : 'Closing a nearby open loop.'
  }
  if (/^last loop\W+live_proof/i.test(text)) return 'Latest loop produced proof.'
  if (/^last loop\W+completed/i.test(text)) return 'Latest loop completed.'
  return oneLine(rewritten(text, WORK_REWRITES), LINE_LENGTH, '...')
}

export const plainMemberRoomText = (text: string): string => rewritten(text, ROOM_REWRITES).trim()

const rewritten = (text: string, rules: [RegExp, string][]) =>
  rules.reduce((line, [pattern, words]) => line.replace(pattern, words), text)
