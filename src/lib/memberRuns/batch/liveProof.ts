/** What an engine says of itself when it is only asked to boot a member. */
import { listOf, recordOf } from '../../base/json/fields'
import { isRecord, parseJsonMaybe } from '../../base/json/json'
import { compactString } from './compactString'

export interface LiveProofSummary {
  member: string
  booted: boolean | null
  read_member: boolean | null
  read_mission: boolean | null
  active_goal: string
  next_step: string
  safe_for_write_tick: boolean | null
  blocker: string
  proof: string
}

export function normalizeLiveProofPayload(said: unknown): LiveProofSummary | null {
  if (!isRecord(said)) return null
  // Each engine has an envelope of its own around its words.
  const words = [
    recordOf(said.item).text,
    recordOf(listOf(recordOf(said.message).content)[0]).text,
    said.content,
    said.output_text,
  ].find(text => typeof text === 'string')
  const inner = words ? parseJsonMaybe(words) : null
  if (inner !== null) return normalizeLiveProofPayload(inner)

  const verdict = yesOrNo(said.safe_for_write_tick)
  if (verdict === null && !['blocker', 'proof', 'booted'].some(name => name in said)) return null
  return {
    member: compactString(said.member),
    booted: yesOrNo(said.booted),
    read_member: yesOrNo(said.read_member),
    read_mission: yesOrNo(said.read_mission),
    active_goal: compactString(said.active_goal),
    next_step: compactString(said.next_step),
    safe_for_write_tick: verdict,
    blocker: compactString(said.blocker),
    proof: compactString(said.proof),
  }
}

function yesOrNo(value: unknown): boolean | null {
  if (typeof value === 'boolean') return value
  const word = typeof value === 'string' && value.trim().toLowerCase()
  return word === 'true' || word === 'false' ? word === 'true' : null
}
