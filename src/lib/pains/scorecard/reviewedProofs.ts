/** The tasks that a person reviewed on one day, from the project's ledger of task episodes. */
import { join, resolve } from 'node:path'
import { type Fields, finiteNumber, firstText, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { collapseSpaces, compactInlineText } from '../../base/text/plainText'
import { open } from '../../projects/ownFiles'

export type Operator = Partial<
  Record<'userId' | 'memberId' | 'email' | 'username' | 'accountName' | 'displayName' | 'role', string>
>
export type ReviewedProof = ReturnType<typeof proofOf>

const LEDGER = '.nuvro/state/task_episodes.jsonl'

/** Compares all names, as tools refer to people in many ways. */
export function isOperator(operator: Operator, actor: unknown): boolean {
  const { userId, memberId, email, username, accountName, displayName } = operator
  const plain = (name: unknown) => collapseSpaces(name).toLowerCase()
  const names = [plain(actor), plain(actor).replace(/^user:/, '')]
  return [userId, memberId, email, username, accountName, displayName, email?.split('@')[0]]
    .map(plain)
    .some(alias => alias && names.includes(alias))
}

/** One per task, the highest reward first. Fails if the ledger can't be read. */
export async function readReviewedProofs(
  folder: string,
  date: string,
  operator: Operator,
): Promise<ReviewedProof[]> {
  function counts({ workspace_root, created_at, action }: Fields) {
    const { event_type, actor } = recordOf(action)
    const isHere = resolve(textOf(workspace_root) || folder) === folder
    return (
      isHere &&
      textOf(created_at).startsWith(date) &&
      event_type === 'reviewed' &&
      isOperator(operator, actor)
    )
  }

  const byTask = new Map<string, ReviewedProof>()
  let lineNumber = 0
  for await (const line of (await open(join(folder, LEDGER))).readLines()) {
    lineNumber++
    // Searches for the date first, as the ledger contains all days.
    const episode = line.includes(date) ? recordOf(jsonOf(line)) : null
    if (!episode || !counts(episode)) continue
    const proof = proofOf(episode, lineNumber)
    if (rewardOf(proof) >= rewardOf(byTask.get(proof.id) ?? proof)) byTask.set(proof.id, proof)
  }
  return [...byTask.values()].sort((one, other) => rewardOf(other) - rewardOf(one))
}

export const rewardOf = (proof: ReviewedProof): number => proof.reward ?? 0

function proofOf(episode: Fields, lineNumber: number) {
  const state = recordOf(episode.state)
  const { value } = recordOf(episode.reward)
  const letters = textOf(episode.task_id).replace(/[^a-z\d]/gi, '')
  return {
    id: firstText(episode, ['task_id', 'episode_id']) || `line-${lineNumber}`,
    ref:
      firstText(state, ['display_id', 'displayId']) ||
      (letters ? `T-${letters.slice(0, 6).toUpperCase()}` : 'task'),
    title: compactInlineText(state.title, 120),
    type: 'reviewed',
    actor: textOf(recordOf(episode.action).actor),
    reward: value === null || value === '' ? 0 : finiteNumber(value),
    proof: compactInlineText(episode.proof || state.proof, 180),
    claimedBy: firstText(state, ['claimed_by', 'owner']),
    source: `${LEDGER}:${lineNumber}`,
  }
}
